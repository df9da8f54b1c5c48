#pragma once

#include <memory>
#include <vector>

#include "platform/Export.h"

namespace vexcore {

class IDeviceOnlineListener;
class InetAddr;

/// Follows which devices there are. A device is online from its first announcement on, and offline once it has been
/// silent for 30 seconds. Devices that announcements don't reach, behind a router for instance, are asked at their
/// address.
///
/// The listener hears of each device when it comes, when its name, address or port changes, and when it goes. It is
/// called on a thread of the service and may call it back, also to stop or destroy it. While it takes its time, what
/// happens to a device meanwhile is told as one change.
class VEXCORE_API CMSDeviceOnlineService {
public:
    CMSDeviceOnlineService();
    ~CMSDeviceOnlineService();
    CMSDeviceOnlineService(const CMSDeviceOnlineService&) = delete;
    CMSDeviceOnlineService& operator=(const CMSDeviceOnlineService&) = delete;

    /// Enabled, only devices of these types are followed, of those that aren't known yet.
    void setDeviceTypeFilter(const std::vector<int>& types, bool enabled);
    /// The listener stays yours, and hears first which devices are online. Null removes it; when this returns, none of
    /// its calls is running, except one that this comes from.
    void setDeviceOnlineListener(IDeviceOnlineListener* listener);
    /// Who may live there is asked every ten seconds while it doesn't announce itself. Port 30001 unless the address
    /// has one.
    void addSearchAddress(const InetAddr& address);

    /// 0, -11 (RunsAlready) when it runs already, -12 (NoThread) when the system has no thread to give, -202
    /// (CannotMakeSocket) when it has no descriptor, -203 (CannotBind) when another program keeps the ports 31001 and
    /// 31002 to itself.
    int start();
    /// Nothing is reported afterwards. Called by its own listener, it doesn't wait for that call.
    void stop();

private:
    struct State;
    const std::unique_ptr<State> state_;
};

}  // namespace vexcore
