#include "vexcore/recording/IRecordStorage.h"

#include "vexcore/pictures/SnapshotStorage.h"

namespace vexcore {
namespace {

class StreamStorage : public IRecordStorage {
public:
    StreamStorage(RecordDirectories& directories, HeldFrames& held) : storage_(directories, held) {}
    int open(const RecordSource& source, bool isBackup) override { return storage_.open(source, isBackup); }
    int write(FrameGroup& group) override {
        for (const RecordReason& reason : group.reasons) group.block.alarms.add(reason.majorType, reason.minorType);
        storage_.setLocked(group.isLocked);
        return storage_.write(group.block);
    }
    void close() override { storage_.close(); }

private:
    RecordStorage storage_;
};

class PictureStorage : public IRecordStorage {
public:
    explicit PictureStorage(RecordDirectories& directories) : storage_(directories) {}
    int open(const RecordSource& source, bool) override { return storage_.open(source); }
    int write(FrameGroup& group) override {
        return storage_.write(group.block.packets, group.block.time, group.reasons);
    }
    void close() override { storage_.close(); }

private:
    SnapshotStorage storage_;
};

}  // namespace

std::unique_ptr<IRecordStorage> createRecordStorage(TSFrameQueue::Frames frames, RecordDirectories& directories,
                                                    HeldFrames& held) {
    if (frames == TSFrameQueue::Frames::Pictures) return std::make_unique<PictureStorage>(directories);
    return std::make_unique<StreamStorage>(directories, held);
}

}  // namespace vexcore
