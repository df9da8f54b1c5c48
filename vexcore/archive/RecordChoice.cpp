#include "vexcore/archive/RecordChoice.h"

#include <algorithm>

#include "base/net/AddressTool.h"
#include "base/text/Strings.h"
#include "platform/TimeUnits.h"

namespace vexcore {

std::string TimeSpan::firstDay() const { return dayName(std::max<std::int64_t>(begin - quenor::SecondsPerDay, 0)); }

bool isNumericAddress(std::string address) {
    address.resize(std::min(address.find('%'), address.size()));  // the adapter may have gone
    std::replace(address.begin(), address.end(), '-', ':');
    return quenor::Endpoint::parse(address).has_value();
}

/// Folders are compared by their names where both are told: a host's name may hold a "_" too, at which they are
/// divided.
bool CameraChoice::contains(const RecordSource& source) const {
    if (camera && source.camera != *camera) return false;
    if (!deviceIp) return !deviceId || source.deviceId == *deviceId;
    // Where the name led nowhere, none was filed.
    if (isHost && source.deviceId == deviceId && (source.deviceIp.empty() || isNumericAddress(source.deviceIp)))
        return true;
    const auto isFiled = [&](std::string address) {
        std::replace(address.begin(), address.end(), ':', '-');
        if (!deviceId) return quenor::equalsIgnoreCase(source.deviceIp, address);
        const std::string name = source.deviceId + "_" + source.deviceIp;
        return name.size() == deviceId->size() + 1 + address.size() && name.starts_with(*deviceId + "_") &&
               quenor::equalsIgnoreCase(name.substr(deviceId->size() + 1), address);
    };
    // When a device has moved, its address was taken without a port.
    const auto numeric = quenor::checkIPAddress(*deviceIp);
    return isFiled(*deviceIp) || (numeric && isFiled(numeric->address));
}

}  // namespace vexcore
