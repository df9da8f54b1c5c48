#pragma once

#include <functional>

#include "vexcore/archive/IndexWriter.h"

namespace vexcore {

class DiskFile;

/// Reads a recorded stream from a place where a key picture begins, and gives it out as it would have been recorded.
/// The stream ends where no packet follows: files are longer than what was recorded into them.
class RecordStream {
public:
    /// The time is that of the first picture. From there on the key pictures tell it.
    RecordStream(DiskFile& file, std::int64_t begin, std::int64_t time) : file_(file), begin_(begin), time_(time) {}

    /// False when the file can't be read or the receiver gave false.
    bool read(const std::function<bool(std::int64_t offset, const RecordStretch& stretch)>& receiver);

    /// Behind the last packet.
    std::int64_t end() const { return end_; }
    /// As the first key picture tells them; without one there is no width.
    const StreamAttributes& attributes() const { return attributes_; }

    /// Where the unbroken run of packets from a place on ends, at the latest at `end`. -1 when the file can't be read.
    static std::int64_t endOfPackets(DiskFile& file, std::int64_t begin, std::int64_t end);

private:
    DiskFile& file_;
    const std::int64_t begin_;
    const std::int64_t time_;
    std::int64_t end_ = 0;
    StreamAttributes attributes_;
};

}  // namespace vexcore
