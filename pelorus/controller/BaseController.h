#pragma once

#include "pelorus/controller/DeviceSessionManager.h"

namespace pelorus {

/// What every controller has: the session that it talks over.
class BaseController {
public:
    virtual ~BaseController() = default;

    /// False, and no change, for an unknown number.
    bool attachSession(int sessionId) {
        if (!DeviceSessionManager::getInstance().findSession(sessionId, session_)) return false;
        sessionId_ = sessionId;
        return true;
    }
    /// The number of the attached session, -1 without one.
    int getSessionId() const { return sessionId_; }

protected:
    /// Null until a session is attached.
    SDKSession* getSession() const { return session_.isNull() ? nullptr : session_.operator->(); }

private:
    int sessionId_ = -1;
    quenor::SafePointer<SDKSession> session_;
};

}  // namespace pelorus
