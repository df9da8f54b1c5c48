#pragma once

#include <memory>

#include "platform/Export.h"

namespace vexcore {

class DeviceAccessParam;
class DeviceSummaryInfo;
class InetAddr;

/// Hears the devices that announce themselves to everybody in their network, as their BroadcastParam says.
class VEXCORE_API CMSBroadcastCenter {
public:
    CMSBroadcastCenter();
    ~CMSBroadcastCenter();
    CMSBroadcastCenter(const CMSBroadcastCenter&) = delete;
    CMSBroadcastCenter& operator=(const CMSBroadcastCenter&) = delete;

    /// The port counts, 30003 unless it has one, and the IP version. All adapters are heard: a socket on one address
    /// would hear no broadcast. 0, -505 (Busy) when it is open already, -203 (CannotBind) when the port is taken.
    int open(const InetAddr& listen);
    /// The next announcement: who the device is, and where it is reached. -213 (NothingReceived) when none has come for
    /// 3 seconds, -503 (NotOpen) when it isn't open, or is closed meanwhile.
    int recvBroadcast(DeviceSummaryInfo& device, DeviceAccessParam& access);
    /// Any thread may close it.
    void close();

private:
    struct State;
    const std::unique_ptr<State> state_;
};

}  // namespace vexcore
