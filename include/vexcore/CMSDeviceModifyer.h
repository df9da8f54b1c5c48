#pragma once

#include "platform/Export.h"

namespace vexcore {

class HostNetwork;
class InetAddr;

/// Changes the network settings of a device without a connection to it, so also when its address can't be reached from
/// here: every device in this computer's networks hears the command, and the one that it names obeys.
class VEXCORE_API CMSDeviceModifyer {
public:
    CMSDeviceModifyer() = default;
    CMSDeviceModifyer(const CMSDeviceModifyer&) = delete;
    CMSDeviceModifyer& operator=(const CMSDeviceModifyer&) = delete;

    /// The record's id names the device; without one nothing is sent and the result is -8 (InvalidParameter). The
    /// command leaves through the adapter that has the local address, or through all for "0.0.0.0" (or "::", whose IP
    /// version chooses the group). It takes 3 seconds at most: 0 when the device has obeyed, its own code when all that
    /// came were refusals, -213 (NothingReceived) when nobody has answered.
    int setHostNetwork(const InetAddr& local, const HostNetwork& wanted);
};

}  // namespace vexcore
