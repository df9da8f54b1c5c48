#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "vexcore/archive/IndexCodec.h"
#include "vexcore/storage/OldRecord.h"

namespace vexcore {

class RecordDirectory;

/// What a new file is wanted for.
struct RecordRequest {
    RecordSource source;
    std::int64_t time = 0;
    int timeZone = 0, daylightSaving = 0;
    StreamAttributes stream = {};
    bool mayContinue = false;  // the last file may go on
    bool isCopy = false;       // of another recording; the day keeps an index of its own for copies
    /// Where that last file lies. Null is anywhere.
    std::shared_ptr<RecordDirectory> last = nullptr;
    /// It has a part that began no earlier. Otherwise the file that was meant has gone, or another disk has newer ones.
    std::int64_t lastTime = 0;
    /// What the camera has just ended; it makes room when nothing else may. And where it was recorded last since the
    /// start, if it was.
    std::optional<OldRecord> ended = std::nullopt;
    std::shared_ptr<RecordDirectory> endedIn = nullptr;
    /// Whether somebody else records the camera by now, as it took too long. No recording has to go for it then.
    std::function<bool()> isOver = [] { return false; };
};

}  // namespace vexcore
