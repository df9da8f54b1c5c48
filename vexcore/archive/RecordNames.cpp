#include "vexcore/archive/RecordNames.h"

#include <algorithm>
#include <cstdio>

#include "base/text/Numbers.h"
#include "base/text/Strings.h"
#include "base/time/TimeStringConverter.h"

namespace vexcore {
namespace {

constexpr char Cleared[] = "_move";

/// Takes what follows the last "_" off a text; nothing without one.
std::optional<std::string> takeLast(std::string& text) {
    const std::size_t separator = text.rfind('_');
    if (separator == std::string::npos) return std::nullopt;
    std::string last = text.substr(separator + 1);
    text.resize(separator);
    return last;
}

std::optional<int> numberOf(const std::string& digits) {
    if (digits.empty() || digits.size() > 10 || !quenor::isDigits(digits)) return std::nullopt;
    const std::int64_t number = quenor::leadingInteger(digits);
    if (number > INT32_MAX) return std::nullopt;
    return static_cast<int>(number);
}

}  // namespace

bool isNamePart(const std::string& text) {
    const bool steps = text == "." || text == "..";
    return !steps && std::none_of(text.begin(), text.end(), [](char c) {
        return c == '/' || c == '\\' || static_cast<unsigned char>(c) < 0x20 || c == 0x7F;
    });
}

std::string sourceFolderName(const RecordSource& source) {
    if (!isNamePart(source.deviceId) || !isNamePart(source.deviceIp) || source.camera < 0) return "";
    std::string address = source.deviceIp;
    std::replace(address.begin(), address.end(), ':', '-');
    std::string name = source.deviceId + "_" + address + "_" + std::to_string(source.camera);
    return name.size() <= 200 ? name : "";  // a file's name adds 25 to it, and 255 is the most
}

std::optional<RecordSource> parseSourceFolder(const std::string& name) {
    std::string rest = name;
    const auto camera = takeLast(rest);
    const auto address = camera ? takeLast(rest) : std::nullopt;
    const auto number = address ? numberOf(*camera) : std::nullopt;
    if (!number || !isNamePart(name)) return std::nullopt;
    return RecordSource{rest, *address, *number};
}

std::optional<RecordSource> parseClearedFolder(const std::string& name) {
    std::string rest = name;
    while (rest.ends_with(Cleared)) rest.resize(rest.size() - sizeof Cleared + 1);
    return rest == name ? std::nullopt : parseSourceFolder(rest);
}

std::string dayName(std::int64_t time) {
    const auto seconds = static_cast<std::uint32_t>(std::clamp<std::int64_t>(time, 0, UINT32_MAX));
    const std::string digits = quenor::secondsToString(seconds);
    return digits.substr(0, 4) + "-" + digits.substr(4, 2) + "-" + digits.substr(6, 2);
}

std::optional<std::int64_t> parseDayName(const std::string& name) {
    if (name.size() != 10 || name[4] != '-' || name[7] != '-') return std::nullopt;
    std::uint32_t time = 0;
    const std::string digits = name.substr(0, 4) + name.substr(5, 2) + name.substr(8, 2) + "000000";
    if (!quenor::TimeStringConverter::toTime(digits, time) || dayName(time) != name) return std::nullopt;
    return time;
}

std::string recordFileName(const std::string& sourceFolder, std::int64_t beginTime, int number) {
    char prefix[16] = "";
    if (number >= 0) std::snprintf(prefix, sizeof prefix, "%05d-", number);
    return prefix + sourceFolder + "_" + quenor::secondsToString(static_cast<std::uint32_t>(beginTime)) + ".ts";
}

std::optional<RecordFileName> parseRecordFileName(const std::string& name, const std::string& sourceFolder) {
    const std::size_t end = name.rfind(".ts");
    if (end == std::string::npos || (end + 3 < name.size() && !numberOf(name.substr(end + 3)))) return std::nullopt;
    std::string rest = name.substr(0, end);
    const auto digits = takeLast(rest);
    std::uint32_t time = 0;
    if (!digits || digits->size() != 14 || !quenor::TimeStringConverter::toTime(*digits, time)) return std::nullopt;

    RecordFileName parsed;
    parsed.beginTime = time;
    const std::size_t hyphen = rest.find('-');
    const bool isOwn = rest == sourceFolder;
    if (!isOwn && hyphen != std::string::npos && hyphen >= 5) {
        if (const auto number = numberOf(rest.substr(0, hyphen))) {
            parsed.number = *number;
            rest.erase(0, hyphen + 1);
        }
    }
    const auto source = parseSourceFolder(rest);
    if (!source || (!sourceFolder.empty() && rest != sourceFolder)) return std::nullopt;
    parsed.source = *source;
    return parsed;
}

std::string RecordDay::index(IndexKind kind) const {
    const char* ending = kind == IndexKind::Backup ? ".bakindex" : kind == IndexKind::Repaired ? ".reindex" : ".index";
    // In a cleared folder the files keep the names that they had.
    const bool cleared = parseClearedFolder(source).has_value();
    const std::string own = cleared ? source.substr(0, source.size() - sizeof Cleared + 1) : source;
    return file(own + "_" + day + ending);
}

bool isRecordFile(const std::string& name) { return name.find(".ts") != std::string::npos; }

}  // namespace vexcore
