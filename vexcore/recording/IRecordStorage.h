#pragma once

#include <memory>

#include "vexcore/recording/TSFrameQueue.h"

namespace vexcore {

/// Where the groups of one camera go.
class IRecordStorage {
public:
    virtual ~IRecordStorage() = default;
    /// 0 or a record code, as the next one.
    virtual int open(const RecordSource& source, bool isBackup) = 0;
    virtual int write(FrameGroup& group) = 0;
    virtual void close() = 0;
};

/// Streams become recordings; what is a picture by itself is stored as one, in directories for pictures.
std::unique_ptr<IRecordStorage> createRecordStorage(TSFrameQueue::Frames frames, RecordDirectories& directories,
                                                    HeldFrames& held);

}  // namespace vexcore
