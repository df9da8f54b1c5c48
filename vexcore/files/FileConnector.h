#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "vexcore/live/DataChannel.h"

namespace vexcore {

class RecordInfo;
class VideoInfo;

/// One recorded file on a device, which belongs to a connection of its own. It is opened once. Results are a number of
/// bytes, 0, or a negative code. One thread uses it at a time; any may close it.
class FileConnector {
public:
    explicit FileConnector(const DeviceInfoEx& device) : channel_(device) {}

    enum class Source : std::uint8_t { device = 1, ftpStore = 3 };
    int open(const char* fileName, Source source);
    int openByRecord(const RecordInfo& record, bool flag);
    void close() { channel_.close(); }

    int read(char* buffer, unsigned size) { return readBy(653, buffer, size); }
    int readEx(char* buffer, unsigned size);
    int seek(std::int64_t offset, std::uint8_t origin);
    int ftell(std::int64_t& position);
    int getLength(std::int64_t& length);
    int locateTime(std::uint32_t seconds);
    int locateNextIFrame() { return channel_.here().send(724); }
    int locatePreIFrame(std::uint32_t seconds) { return sendValue(725, seconds); }

    // The rest is for programs of this house: RemoteVideoFile has no operation for it. Devices know what the plain
    // numbers mean; the protocol only says how they travel.

    /// Writes at the present place.
    int sendData(const char* source, unsigned length);
    /// Another way to read, for devices that tell it from read().
    int recallRead(char* buffer, unsigned size) { return readBy(707, buffer, size); }
    /// What the file's pictures are like.
    int queryRecord(VideoInfo& info);
    int locateValue(std::uint32_t value) { return sendValue(657, value); }
    int queryValue1(std::uint32_t& value);
    /// A time, in seconds since 1970.
    int queryValue2(std::uint32_t& seconds);
    int queryTriple(std::uint32_t& first, std::uint32_t& second, std::uint32_t& third);
    int queryLong1(std::uint64_t& value);
    int queryLong2(std::uint64_t& value);

private:
    int openBy(const std::function<int(Exchange)>& request);
    int readBy(int command, char* buffer, unsigned size);
    int sendValue(int command, std::uint32_t value);
    template <class... Numbers>
    int askNumbers(int command, int answerCommand, Numbers&... numbers);

    DataChannel channel_;
};

}  // namespace vexcore
