#pragma once

#include <vector>

#include "vexcore/RemoteObject.h"

namespace vexcore {

class TimeRebootParam;

/// Restarts and resets a device.
class VEXCORE_API RemoteDeviceCtrl : public virtual RemoteObject {
public:
    RemoteDeviceCtrl() = default;
    explicit RemoteDeviceCtrl(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteDeviceCtrl(const DeviceInfoEx& device) : RemoteObject(device) {}

    // What these do happens to the device, never to this computer.
    int restart();
    int shutDown();
    /// To how it left the factory, except for what the types name.
    int reset();
    int reset(std::vector<int> typesToKeep);
    int keepAlive();
    /// Runs a command on the device; its output comes back, at most `size` bytes.
    int exeCommand(const char* command, int length, char* answer, int size, int& answerLength);
    int setTimeRebootParam(const TimeRebootParam& param);
    int getTimeRebootParam(TimeRebootParam& param);
};

}  // namespace vexcore
