#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/IAlarmCenter2MessageListener.h"
#include "vexcore/IAlarmCenterListener.h"

namespace vexcore {

class DeviceInfoEx;

/// Hears the alarms of up to 1000 devices, whether they are there or not: every five seconds it tries to connect to
/// those that aren't, and after up to a minute to one that refused. Each connection takes one of the program's file
/// descriptors; a device for which none is left gives -202 (CannotMakeSocket).
///
/// The listeners belong to the application. They are called one after the other on a thread of their own and may call
/// anything here, close() too. While one takes its time, up to 10,000 alarms of a device wait; further ones stay with
/// it. Devices take turns, so one that reports much delays no other. When a listener has been replaced, none of its
/// calls is running any more.
///
/// Hearing an alarm records nothing: tell RecordPolicyManager::startAlarmRecord of it.
class VEXCORE_API CMSAlarmCenter2 {
public:
    CMSAlarmCenter2();
    ~CMSAlarmCenter2();
    CMSAlarmCenter2(const CMSAlarmCenter2&) = delete;
    CMSAlarmCenter2& operator=(const CMSAlarmCenter2&) = delete;

    /// At any time. A device takes the place of an earlier one with its id. 0, or -13 (QueueFull) when there are too
    /// many.
    int addDevice(const DeviceInfoEx& device);
    /// Alarms that came before may still be told.
    void removeDevice(const char* deviceId);
    void removeAllDevices();

    void setAlarmListener(IAlarmCenterListener* listener);
    /// Hears how each device is doing, first as it is now, then what changes.
    void setMessageListener(IAlarmCenter2MessageListener* listener);

    /// Begins to connect. 0, -11 (RunsAlready) when it is open, -12 (NoThread) when the system has no thread to give,
    /// or -202 (CannotMakeSocket) when it has no descriptor.
    int open();
    /// The devices stay for another open(). Alarms that still wait are forgotten.
    void close();

private:
    struct State;
    const std::shared_ptr<State> state_;
};

}  // namespace vexcore
