#pragma once

#include <memory>
#include <string>
#include <vector>

#include "pelorus/messages/InetAddr.h"
#include "pelorus/searcher/engine/IDeviceDiscoveryListener.h"

namespace pelorus {

class DeviceDiscoveryServiceImpl;

/// Finds the devices behind the chosen adapters: asks a multicast group at once and then every ten seconds, and reports
/// whoever answers. When an address of this computer has changed, the next question leaves from the new one. Set it up
/// while it is stopped.
class DeviceDiscoveryService {
public:
    DeviceDiscoveryService();
    ~DeviceDiscoveryService();
    DeviceDiscoveryService(const DeviceDiscoveryService&) = delete;
    DeviceDiscoveryService& operator=(const DeviceDiscoveryService&) = delete;

    /// NetInterfaceTool::getAdapterNames() has them. One that can't be used is left out.
    void setAdapterNames(std::vector<std::string> names);
    /// Must live until stop().
    void setDeviceDiscoveryListener(IDeviceDiscoveryListener* listener);
    /// Reports a device again only when something about it has changed.
    void setDeviceFilterFlag(bool onlyNew);
    /// Answers come to the port behind the group's.
    void setGroupAddress(const InetAddr& group);
    void setSearchInterval(int seconds);

    /// 0, -11 when it runs already, -661 without adapters, group or listener, or why no adapter at all can be used.
    int start();
    /// Returns at once; nothing is reported afterwards.
    void stop();

private:
    const std::unique_ptr<DeviceDiscoveryServiceImpl> impl_;
};

}  // namespace pelorus
