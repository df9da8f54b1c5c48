#pragma once

#include "platform/Export.h"

namespace vexcore {

/// How a camera's connection fares that RemoteAVManager or RemoteAVManager2 keeps.
struct CameraConnection {
    enum State {
        Works = 1,
        Failed = 3,
        Broken = 9,
        // The device refuses. It is asked again only by one that connects for ever, and less often.
        WrongUserName = 7,
        WrongPassword = 8,
        NotSupported = 11,
        NoPrivilege = 13,
        TooManyConnections = 14,
        UserLoggedInElsewhere = 16,
        UserLocked = 17,
    };
};

/// An application derives from this to hear how a camera's connection fares.
class VEXCORE_API IMessageListener {
public:
    virtual ~IMessageListener() = default;

    /// RemoteAVManager2 tells one of CameraConnection, all others 0 once the stream runs, or the result for which it
    /// doesn't. What it returns makes no difference.
    virtual int onMessage(const char* deviceId, int cameraId, int code) = 0;
};

}  // namespace vexcore
