#include "vexcore/disks/FtpListing.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/text/Numbers.h"
#include "base/text/Strings.h"

namespace vexcore {
namespace {

/// Takes the text before the next run of blanks out of the line.
std::string_view takeField(std::string_view& line) {
    const std::string_view field = line.substr(0, line.find(' '));
    line.remove_prefix(field.size());
    line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
    return field;
}

bool staysInFolder(std::string_view name) {
    return !name.empty() && name[0] != '.' && std::none_of(name.begin(), name.end(), [](unsigned char c) {
        return c == '/' || c == '\\' || c < ' ' || c == 127;
    });
}

/// "total 12", in whatever language the server speaks.
bool isTitle(std::string_view line) {
    takeField(line);
    return quenor::isDigits(takeField(line)) && line.empty();
}

/// "23:59" or "2024"
bool isTimeOrYear(std::string_view text) {
    return text.size() >= 4 && text.find_first_not_of("0123456789:") == std::string_view::npos;
}

/// Reads "1000 Jan 31 23:59 a name.ts".
std::optional<FtpEntry> parseFromLength(std::string_view line, char kind, bool isSure) {
    const std::string_view length = takeField(line);
    for (int i = 0; i < 2; ++i) takeField(line);
    const std::string_view time = takeField(line);
    if (!quenor::isDigits(length) || line.empty() || !(isSure || isTimeOrYear(time))) return std::nullopt;
    if (kind == 'l') line = line.substr(0, line.find(" -> "));
    return FtpEntry{std::string(line), quenor::leadingInteger(length), kind == 'd'};
}

/// "-rw-r--r-- 1 user group 1000 Jan 31 23:59 a name.ts"
std::optional<FtpEntry> parseUnixLine(std::string_view line) {
    const char kind = line[0];
    for (int i = 0; i < 3; ++i) takeField(line);
    // There may be no group, or one such as "domain users" or "team 7": what stands before a date is the length.
    for (std::string_view rest = line; !rest.empty(); takeField(rest)) {
        if (const auto entry = parseFromLength(rest, kind, false)) return entry;
    }
    takeField(line);
    return parseFromLength(line, kind, true);  // its date has another form
}

/// "01-31-24  11:59PM       <DIR>          a name"
std::optional<FtpEntry> parseDosLine(std::string_view line) {
    takeField(line);
    takeField(line);
    const std::string_view length = takeField(line);
    const bool isFolder = length == "<DIR>";
    if ((!isFolder && !quenor::isDigits(length)) || line.empty()) return std::nullopt;
    return FtpEntry{std::string(line), isFolder ? 0 : quenor::leadingInteger(length), isFolder};
}

}  // namespace

bool parseFtpListing(std::string_view text, FtpList& list) {
    FtpList found;
    bool isAnyRead = false, isFirst = true;
    while (!text.empty()) {
        std::string_view line = text.substr(0, text.find('\n'));
        const bool isWhole = line.size() < text.size();
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        line = quenor::trimEnds(line, "\r", false);
        if (line.empty() || (std::exchange(isFirst, false) && isTitle(line)) || line.starts_with("total ")) continue;
        const auto entry = line[0] >= '0' && line[0] <= '9' ? parseDosLine(line) : parseUnixLine(line);
        if (!entry && !isWhole) return false;
        if (entry && staysInFolder(entry->name)) {
            found.entries.push_back(*entry);
        } else if (!entry || (entry->name != "." && entry->name != "..")) {
            found.unread.emplace_back(line);
        }
        isAnyRead |= entry.has_value();
    }
    if (!isAnyRead && !found.unread.empty()) return false;
    list = std::move(found);
    return true;
}

}  // namespace vexcore
