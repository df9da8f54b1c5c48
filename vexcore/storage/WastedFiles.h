#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "vexcore/storage/RecordDirectory.h"

namespace vexcore {

/// The files that one camera has left less than half full within an hour. Each change of its picture begins another
/// one, and each takes the same room: a camera that changes all the time would cost everybody's recordings. It pays for
/// that itself.
class WastedFiles {
public:
    /// The camera has ended a file, which may be full.
    void add(const std::shared_ptr<RecordDirectory>& directory, const RecordPlace& place, std::int64_t length);
    /// The camera goes on in one of these files.
    void remove(const RecordPlace& place);
    /// May take long. When they are too many, the least filled one that may go makes room for the next.
    void makeRoom();

private:
    struct File {
        std::shared_ptr<RecordDirectory> directory;
        OldRecord record;
        std::int64_t length = 0;
        std::int64_t end = 0;  // on the steady clock
    };
    std::vector<File> files_;
};

}  // namespace vexcore
