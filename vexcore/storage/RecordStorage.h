#pragma once

#include <functional>
#include <memory>

#include "base/thread/WithinMemory.h"
#include "vexcore/storage/IRecordStorage.h"
#include "vexcore/storage/RecordDirectories.h"
#include "vexcore/storage/WastedFiles.h"

namespace vexcore {

/// The pictures that wait to be stored. The recorder's queue implements it.
class HeldFrames {
public:
    virtual ~HeldFrames() = default;
    /// Moves the times in all packets that wait, the ones being written too, so that they begin there (microseconds): a
    /// stream that goes on in a file goes on in its time. False when they are lost.
    virtual bool continueAt(std::int64_t time) = 0;
    /// Whether somebody else stores them by now.
    virtual bool areLost() const { return false; }
};

/// Stores what one camera sends, in as many files as it takes. One thread writes; `close` may come from another.
class RecordStorage : public IRecordStorage {
public:
    /// Who takes over from somebody that waits for a disk begins with what that one may still store, too.
    RecordStorage(RecordDirectories& directories, HeldFrames& held, bool takesOver = false)
        : directories_(directories), held_(held), isRepeating_(takesOver) {}
    ~RecordStorage() override {
        quenor::withinMemory("the end of a file", [this] { close(); });
    }

    /// Colons in the address become hyphens, as in the names of files.
    int open(const RecordSource& source, bool isBackup) override;
    int write(const RecordBlock& block) override;
    void close() override;

private:
    int store(const RecordBlock& block);
    int startFile(const RecordBlock& block);
    std::shared_ptr<RecordWriter> endFile();
    void findNewest(RecordRequest& request) const;
    int openFile(RecordPlace place);
    int use(const std::function<int()>& write, bool& isRefused);
    int leaveRefused(std::int64_t taken);
    std::shared_ptr<RecordWriter> takeWriter();

    RecordDirectories& directories_;
    HeldFrames& held_;
    std::mutex mutex_;
    RecordSource source_;
    bool isOpen_ = false;
    bool isBackup_ = false;
    bool needsFile_ = true;    // and only a key picture may begin it
    bool mayContinue_ = true;  // the last file, when it is the first one since the storage was opened
    bool isRepeating_;         // that may hold what comes next already
    std::shared_ptr<RecordDirectory> directory_;
    std::shared_ptr<RecordWriter> writer_;
    std::optional<OldRecord> ended_;  // in that directory, until another file has begun
    WastedFiles wasted_;
    int lastResult_ = 0;  // of a write
    std::int64_t lastVideoSecond_ = 0;
    std::int64_t lastStored_ = 0;  // the same, of what a file has
};

}  // namespace vexcore
