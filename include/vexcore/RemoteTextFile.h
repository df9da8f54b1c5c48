#pragma once

#include <string>

#include "vexcore/RemoteObject.h"

namespace vexcore {

/// A text file on a device, read and written as a whole: at most a mebibyte.
class VEXCORE_API RemoteTextFile : public virtual RemoteObject {
public:
    RemoteTextFile() = default;
    explicit RemoteTextFile(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteTextFile(const DeviceInfoEx& device) : RemoteObject(device) {}

    void setDeviceInfo(const DeviceInfoEx& device) { setDeivceInfo(device); }
    /// Connects. Whether there is such a file shows when it is read.
    int open(const std::string& name);
    int read(std::string& text);
    int write(const std::string& text);

private:
    std::string name_;
};

}  // namespace vexcore
