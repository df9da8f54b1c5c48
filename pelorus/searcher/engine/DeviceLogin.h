#pragma once

#include "pelorus/controller/SDK_DeviceController.h"

namespace pelorus {

/// The controller of one device, whose login another thread can end at any time, also while it is being made.
class DeviceLogin : public SDK_DeviceController {
public:
    explicit DeviceLogin(const DeviceInfoEx& device);
    ~DeviceLogin() { close(); }
    DeviceLogin(const DeviceLogin&) = delete;
    DeviceLogin& operator=(const DeviceLogin&) = delete;

    /// 0 or an error code.
    int open();
    /// Logs out, which takes a second at most.
    void close();
    /// Ends every call at once, from any thread, and every later one.
    void interrupt() { session_->interrupt(); }

private:
    const quenor::SafePointer<SDKSession> session_;
};

}  // namespace pelorus
