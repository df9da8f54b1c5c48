#pragma once

#include <cstdint>
#include <memory>

#include "vexcore/storage/RecordNames.h"

namespace vexcore {

class RecordDirectory;

/// What a new file is wanted for.
struct RecordRequest {
    RecordSource source;
    std::int64_t time = 0;
    int timeZone = 0, daylightSaving = 0;
    int width = 0, height = 0, encoderType = 255;
    bool mayContinue = false;  // the last file may go on
    bool isCopy = false;       // of another recording; the day keeps an index of its own for copies
    /// Where that last file lies. Null is anywhere.
    std::shared_ptr<RecordDirectory> last = nullptr;
};

}  // namespace vexcore
