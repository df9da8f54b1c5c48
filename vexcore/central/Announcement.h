#pragma once

#include <string>
#include <string_view>
#include <variant>

#include "base/net/Endpoint.h"
#include "vexcore/DeviceBaseInfo.h"
#include "vexcore/DeviceSummaryInfo.h"
#include "vexcore/HostNetwork.h"
#include "vexcore/NetVideoDeviceInfo.h"
#include "vexcore/messages/DeviceNetworkAnnouncement.h"
#include "vexcore/messages/DeviceSummary.h"

namespace vexcore {

/// What is known of a device that was heard.
struct KnownDevice {
    DeviceBaseInfo info;
    HostNetwork network;  ///< its mask, gateway, name server and other ports

    /// Where a device is reached isn't what it says, but where it was heard.
    void setAddress(const quenor::Endpoint& from);
    NetVideoDeviceInfo toFoundDevice() const;
};

/// What a device tells of itself, in one of four forms. None of them carries everything.
class Announcement {
public:
    /// Takes commands 16, 20 and 23, and the answer to writeSummaryQuestion(). 0, Result::OtherCommand for any other,
    /// Result::DamagedCommandBody when it can't be read or names no device.
    int read(std::string_view command);
    std::string getDeviceId() const;
    /// Null unless it was command 16.
    const DeviceSummary* getSummary() const { return std::get_if<DeviceSummary>(&told_); }
    /// Leaves what this form doesn't carry as it was.
    void copyTo(KnownDevice& known) const;

private:
    std::variant<DeviceSummary, DeviceBaseInfo, DeviceNetworkAnnouncement, DeviceSummaryInfo> told_;
};

/// Asks a device without a login who it is.
std::string writeSummaryQuestion();

}  // namespace vexcore
