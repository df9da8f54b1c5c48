#pragma once

#include "base/thread/SafePointer.h"
#include "pelorus/controller/SDKSession.h"

namespace pelorus {

/// Connects to a device and logs in with its record's name and password. Controllers attach to the number that comes
/// out.
int createDeviceSession(const DeviceInfoEx& device, int receiveTimeoutMs, int& sessionId);

/// Opens a session of the caller's, who can close it meanwhile on another thread.
int openDeviceSession(const quenor::SafePointer<SDKSession>& session, int& sessionId);

/// Logs out and closes; -3 for an unknown number. Many sessions end faster together: see removeAllSessions() of the
/// DeviceSessionManager.
int destroyDeviceSession(int sessionId);

/// The record that a session was made with; -3 for an unknown number.
int getSessionDevice(int sessionId, DeviceInfoEx& device);

}  // namespace pelorus
