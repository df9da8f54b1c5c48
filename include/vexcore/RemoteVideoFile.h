#pragma once

#include <cstdint>
#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

class RecordInfo;

/// A recorded file on a device, read over a connection of its own. Results are a number of bytes, 0, or a negative
/// code: -503 (NotOpen) when it isn't open. One thread uses it at a time; any may close it, and whoever waits for the
/// device returns.
class VEXCORE_API RemoteVideoFile {
public:
    RemoteVideoFile();
    explicit RemoteVideoFile(const DeviceInfo& device);
    explicit RemoteVideoFile(const DeviceInfoEx& device);
    ~RemoteVideoFile();
    RemoteVideoFile(const RemoteVideoFile&) = delete;
    RemoteVideoFile& operator=(const RemoteVideoFile&) = delete;

    void setDeviceInfo(const DeviceInfo& device);
    void setDeviceInfo(const DeviceInfoEx& device);
    /// 2, TCP, which it is at first; with another, open() gives -217 (UnknownProtocol).
    void setTransferProtocol(int protocol);

    /// Closes the one before. The name has at most 504 bytes.
    int open(const char* fileName);
    /// A file of the FTP store behind the device.
    int openFtpFile(const char* fileName);
    /// What was recorded at that time. With the flag off the device is asked in the protocol's second version.
    int open(const RecordInfo& record, bool flag);
    int close();

    /// How many bytes came; 0 at the end.
    int read(char* buffer, unsigned size);
    /// As read(), in another way that is less work for the device.
    int readEx(char* buffer, unsigned size);
    /// From the begin (0), the present place (1) or the end (2). -8 (InvalidParameter) for a place that the protocol
    /// can't name: it counts in 32 bits.
    int seek(std::int64_t offset, unsigned char origin);
    int ftell(std::int64_t& position);
    int getLength(std::int64_t& length) const;

    int locateTime(unsigned long seconds);
    int locateNextIFrame();
    int locatePreIFrame();
    int locatePreIFrame(unsigned long seconds);
    /// Always false: read() tells the end.
    bool getFileEndFlag() const;

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
