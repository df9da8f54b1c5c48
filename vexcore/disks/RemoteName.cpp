#include "vexcore/disks/RemoteName.h"

#include <algorithm>

namespace vexcore {
namespace {

constexpr char FtpMark[] = ")@ftp://", ShareMark[] = ")@//";

/// Where the account ends: passwords and folders may hold what looks like it, so the last mark of the text counts.
std::size_t findMark(const std::string& text, bool& isFtp) {
    const std::size_t ftp = text.rfind(FtpMark), share = text.rfind(ShareMark);
    isFtp = ftp != std::string::npos && (share == std::string::npos || ftp > share);
    return isFtp ? ftp : share;
}

}  // namespace

bool RemoteName::parse(const std::string& text) {
    std::string plain = text;
    std::replace(plain.begin(), plain.end(), '\\', '/');  // the same length, so places are the same
    RemoteName parsed;
    const std::size_t mark = findMark(plain, parsed.isFtp);
    if (mark == std::string::npos) return false;
    std::size_t place = 0;
    for (; place < mark && text[place] != '('; ++place) {
        if (text[place] == '*' && place + 1 < mark) ++place;
        parsed.user += text[place];
    }
    if (place == mark || parsed.user.empty()) return false;
    parsed.password = text.substr(place + 1, mark - place - 1);

    const std::string location = plain.substr(mark + (parsed.isFtp ? sizeof FtpMark : sizeof ShareMark) - 1);
    const std::size_t slash = std::min(location.find('/'), location.size());
    parsed.server = location.substr(0, slash);
    parsed.folder = location.substr(slash);
    if (const std::size_t twice = parsed.folder.find("//"); twice != std::string::npos) parsed.folder.erase(twice, 1);
    while (parsed.folder.ends_with('/')) parsed.folder.pop_back();
    *this = parsed;
    return true;
}

std::string RemoteName::toString() const {
    std::string text;
    for (const char c : user) {
        if (c == '(' || c == '*' || c == '@') text += '*';
        text += c;
    }
    return text + "(" + password + (isFtp ? FtpMark : ShareMark) + server + folder;
}

std::string withoutAccount(const std::string& name) {
    std::string plain = name;
    std::replace(plain.begin(), plain.end(), '\\', '/');
    bool isFtp = false;
    const std::size_t mark = findMark(plain, isFtp);
    return mark == std::string::npos ? name : name.substr(mark + 2);
}

}  // namespace vexcore
