#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <utility>

#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

/// The one login of an account at a device, shared by all objects that talk to it.
class SecuritySession {
public:
    explicit SecuritySession(DeviceInfoEx device) : device_(std::move(device)) {}

    const DeviceInfoEx& getDeviceInfo() const { return device_; }

    /// As the device gave it. Frames take it as they are sent, so a new log-in reaches connections that are open.
    std::uint16_t getSessionId() const { return sessionId_; }
    void setSessionId(std::uint16_t id) { sessionId_ = id; }

    /// A connection broke or a keep-alive failed: the device may have restarted and know the session id no more. The next one
    /// who opens logs in anew.
    bool isDoubtful() const { return isDoubtful_; }
    void setDoubtful(bool on) { isDoubtful_ = on; }

private:
    const DeviceInfoEx device_;
    std::atomic<std::uint16_t> sessionId_{0};
    std::atomic<bool> isDoubtful_{false};
};

}  // namespace vexcore
