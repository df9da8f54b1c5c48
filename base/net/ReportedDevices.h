#pragma once

#include <map>
#include <string>

#include "base/Settings.h"

namespace quenor {

/// What has been reported of each device, for searches that report a device again only when it has changed.
template <class Device>
class ReportedDevices {
public:
    /// Remembers the device as it is now. When there are too many, the others are new each time.
    bool isNewOrChanged(const Device& device) {
        const bool isFull = devices_.size() >= Settings::instance().announcedDevices;
        if (isFull && !devices_.contains(device.getDeviceId())) return true;
        const auto [known, isNew] = devices_.try_emplace(device.getDeviceId(), device);
        if (!isNew && known->second == device) return false;
        known->second = device;
        return true;
    }
    void clear() { devices_.clear(); }

private:
    std::map<std::string, Device> devices_;
};

}  // namespace quenor
