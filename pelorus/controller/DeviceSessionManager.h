#pragma once

#include <map>
#include <mutex>
#include <vector>

#include "base/thread/GThread.h"
#include "base/thread/SafePointer.h"
#include "pelorus/controller/SDKSession.h"

namespace pelorus {

/// Knows every open session by a number, sends their heartbeats, and drops those whose device is gone. Heartbeats and
/// log-outs run side by side, so a device that doesn't answer delays no other.
class DeviceSessionManager {
public:
    static DeviceSessionManager& getInstance();

    DeviceSessionManager();
    DeviceSessionManager(const DeviceSessionManager&) = delete;
    DeviceSessionManager& operator=(const DeviceSessionManager&) = delete;

    /// Gives the session's number, from 1 up and never used again.
    int addSession(const quenor::SafePointer<SDKSession>& session);
    bool findSession(int handle, quenor::SafePointer<SDKSession>& out);
    /// The first session with the same address, port, user, password and device id.
    bool findSession(const DeviceInfoEx& device, int& handle, quenor::SafePointer<SDKSession>& out);

    /// Logs out and closes; a device that doesn't answer gets a second for it. False for an unknown number.
    bool removeSession(int handle);
    /// Ends all sessions, side by side: silent devices get no more than a second after the last answer of any.
    void removeAllSessions();

    /// What a thread of the manager does every six seconds. Gives 0.
    int runHeartbeatRound();

    /// Threads of the application may work on while the program ends. They find the manager in its place, and sessions
    /// that are closed.
    void endWork();

private:
    std::mutex lock_;
    std::map<int, quenor::SafePointer<SDKSession>> sessions_;
    int lastHandle_ = 0;
    bool stopped_ = false;
    quenor::GThread heartbeatThread_;
};

}  // namespace pelorus
