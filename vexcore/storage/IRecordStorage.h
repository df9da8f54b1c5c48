#pragma once

#include <vector>

#include "vexcore/archive/IndexCodec.h"
#include "vexcore/archive/RecordNames.h"
#include "vexcore/archive/RecordReason.h"
#include "vexcore/media/Bytes.h"

namespace vexcore {

/// So many seconds without a picture pass in the recorded stream, too. A longer gap takes no time there.
constexpr std::int64_t LongestStreamGap = 14;

/// What the queue hands over at once: the packets of one or more frames, the first one a key picture as a rule.
struct RecordBlock {
    Bytes packets;
    std::int64_t time = 0;  // of the first frame, microseconds
    int seconds = 0;        // how long it lasts
    bool isVideo = true;
    bool isKey = false;
    bool startsFile = false;  // it doesn't go on where the last one ended
    bool continues = false;   // it does, though the storage may have been closed in between
    int timeZone = 0, daylightSaving = 0;
    StreamAttributes stream;
    std::vector<RecordReason> reasons;
    bool isLocked = false;  // evidence: no clean-up deletes it
};

/// Where the blocks of one camera go: streams into recordings, pictures by themselves into files of pictures.
class IRecordStorage {
public:
    virtual ~IRecordStorage() = default;
    /// 0 or a record code, as the next one.
    virtual int open(const RecordSource& source, bool isBackup) = 0;
    /// Result::RecordFrameDropped: the block can't be stored and is to be forgotten; with others it may be tried again.
    virtual int write(const RecordBlock& block) = 0;
    virtual void close() = 0;
};

}  // namespace vexcore
