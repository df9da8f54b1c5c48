#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "vexcore/DeviceStateInfo.h"
#include "vexcore/central/Announcement.h"

namespace vexcore {

/// Which devices are online, and what of that hasn't been told yet. For one thread at a time.
class OnlineDevices {
public:
    enum class Heard { announcement = 1, answer = 3 };

    /// What a listener is to be told next of a device.
    struct Report {
        std::optional<DeviceStateInfo> state;
        std::optional<DeviceBaseInfo> device;
    };

    std::vector<int> deviceTypeFilter;
    bool deviceTypeFilterEnabled = false;

    /// False for what is no device's word about itself, and for a device that isn't followed.
    bool hear(std::string_view command, const quenor::Endpoint& from, Heard way);
    /// A second has gone by. Gives the addresses of those that are to be asked whether they are still there.
    std::vector<quenor::Endpoint> age();
    void clear();

    bool hasReport() const { return !due_.empty(); }
    Report takeReport();
    /// As if nothing had been told yet.
    void tellAnew();

private:
    struct Device {
        KnownDevice known;
        quenor::Endpoint address;
        DeviceStateInfo state;
        int knownSeconds = 0;
        int silentSeconds = 0;  // at that address
        bool isToldOnline = false;
        bool isChanged = true;  // since it was told
        bool isDue = false;
        bool isOnline() const { return state.getOnlineState() != 0; }
    };

    /// Whether a device is to be reached there from now on.
    static bool movesTo(const quenor::Endpoint& from, const Device& device);
    bool isDeviceTypeAccepted(int type) const;
    void setDue(const std::string& id, Device& device);

    std::map<std::string, Device> devices_;
    std::size_t weight_ = 0;  // of all devices with their cameras
    std::deque<std::string> due_;
};

/// Whether a device has another name, address or port.
bool isDeviceInfoChanged(const DeviceBaseInfo& stored, const DeviceBaseInfo& announced);

}  // namespace vexcore
