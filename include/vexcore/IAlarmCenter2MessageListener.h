#pragma once

#include "platform/Export.h"

namespace vexcore {

/// An application derives from this to hear how the alarm connections to its devices are doing.
class VEXCORE_API IAlarmCenter2MessageListener {
public:
    virtual ~IAlarmCenter2MessageListener() = default;

    /// 0 once a device is connected, else the result for which it isn't: CannotConnect when it didn't answer in time.
    /// What it returns makes no difference.
    virtual int onMessage(const char* deviceIP, const char* deviceId, int code) = 0;

    void setListenerId(int id) { listenerId_ = id; }
    int getListenerId() const { return listenerId_; }

private:
    int listenerId_ = 0;
};

}  // namespace vexcore
