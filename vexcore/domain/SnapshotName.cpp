#include "vexcore/domain/SnapshotName.h"

#include <algorithm>
#include <charconv>
#include <vector>

#include "base/text/Strings.h"
#include "base/time/TimeStringConverter.h"

namespace vexcore {
namespace {

constexpr char Ending[] = ".jpg";
constexpr std::size_t TimeDigits = 17;

bool readNumber(const std::string& digits, int& number) {
    const char* const end = digits.data() + digits.size();
    const auto [stop, error] = std::from_chars(digits.data(), end, number);
    return error == std::errc() && stop == end && number >= 0;
}

}  // namespace

std::string SnapshotName::toString() const {
    const std::int64_t moment = std::max<std::int64_t>(time, 0);
    const std::string milliseconds = std::to_string(1000 + moment % 1000).substr(1);
    return deviceId + "_" + deviceIp + "_" + std::to_string(camera) + "_" +
           quenor::secondsToString(static_cast<std::uint32_t>(moment / 1000)) + milliseconds + "_" +
           std::to_string(policyType) + Ending;
}

std::optional<SnapshotName> SnapshotName::parse(const std::string& name) {
    std::vector<std::string> parts;
    quenor::splitString(name, parts, "_");
    if (parts.size() < 5) return std::nullopt;
    const std::string* const part = &parts[parts.size() - 4];
    const std::string &address = part[0], &camera = part[1], &digits = part[2], &reason = part[3];
    const std::size_t end = reason.find_first_not_of("0123456789");  // whatever follows is the kind of picture
    std::uint64_t time = 0;
    SnapshotName said;
    const bool isRead = readNumber(camera, said.camera) && digits.size() == TimeDigits &&
                        quenor::TimeStringConverter::toTimeMs(digits, time) &&
                        readNumber(reason.substr(0, end), said.policyType);
    said.deviceId = name.substr(0, name.size() - address.size() - camera.size() - digits.size() - reason.size() - 4);
    if (!isRead || said.deviceId.empty()) return std::nullopt;
    said.deviceIp = address;
    said.time = static_cast<std::int64_t>(time);
    return said;
}

}  // namespace vexcore
