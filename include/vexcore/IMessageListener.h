#pragma once

#include "platform/Export.h"

namespace vexcore {

/// An application derives from this to hear how a camera's connection fares.
class VEXCORE_API IMessageListener {
public:
    virtual ~IMessageListener() = default;

    /// 0 once the stream runs, else the code for which it doesn't; RemoteAVManager2 has codes of its own. What it
    /// returns makes no difference.
    virtual int onMessage(const char* deviceId, int cameraId, int code) = 0;
};

}  // namespace vexcore
