#pragma once

#include <atomic>
#include <climits>
#include <mutex>

#include "vexcore/archive/RecordPool.h"
#include "vexcore/storage/IndexDirManager.h"
#include "vexcore/storage/RecordDirectory.h"

namespace vexcore {

/// Recordings on a disk that has files made beforehand and an index for each camera's day.
class IndexedDirectory : public RecordDirectory {
public:
    IndexedDirectory(const DirectorySettings& settings, std::shared_ptr<Disk> disk);

    bool hasRoom() const override { return pool_.freeCount() > 0 || pool_.isMissingFiles(); }
    std::int64_t totalSpace() const override { return pool_.madeCount() * fileSize_; }
    std::int64_t freeSpace() const override { return pool_.freeCount() * fileSize_; }
    FileCounts fileCounts() const override { return {pool_.madeCount(), pool_.freeCount()}; }

    int createFile(const RecordRequest& request, RecordPlace& place) override;
    std::int64_t lastTime(const RecordRequest& request) override;
    void takeBack(const RecordPlace& place, bool isRefused) override;
    bool reclaim() override;
    bool recount() override;
    int replace(const OldRecord& record, const RecordRequest& request, RecordPlace& place) override;
    std::int64_t newestDay() const override { return newestDay_; }

    /// Deletes what began before a time on a day, of all cameras that make room; at most so many files, if that is
    /// above 0. The number that went. Whoever wants room by whole days calls it, nobody here does.
    int deleteDay(const std::string& day, std::int64_t before, int most);

protected:
    bool maintain() override;
    void tidy() override;
    bool listUnlocked(const RecordDay& day, std::vector<OldRecord>& records) override;
    bool erase(const OldRecord& record) override;

private:
    bool prepare();
    bool loadPool();
    bool countFiles(std::int64_t interval);
    bool listFiles(RecordPool::Names& names);
    bool planFiles(int most = INT_MAX);
    int mostWanted() const;
    bool mayHaveMore();
    void keepToPlan();
    std::vector<std::string> clearedFolders();
    bool emptyClearedFolders();
    int addFile(const RecordRequest& request, RecordPlace& place);
    bool removeFile(const OldRecord& record, bool mayWait);
    void removeIfEmpty(const RecordDay& day);
    bool repair(const RecordDay& day);
    std::int64_t lastTimeOf(const RecordDay& day, IndexKind kind, std::int64_t time);
    bool goOn(const RecordRequest& request, RecordPlace& place);

    const std::int64_t fileSize_;
    RecordPool pool_;
    IndexDirManager indexes_;
    std::optional<std::int64_t> plannedSpace_;  // that the application allowed last
    int mostFiles_ = 0;                         // that were planned for it
    std::atomic<bool> tookTooMany_{false};  // a recording has made room while there were too many files: these go now
    bool mayTakeRecordings_ = false;        // to give room back
    bool hasLess_ = false;                  // since the files were counted last
    int failures_ = 0;                      // of the disk, when it was looked at last
    std::atomic<std::int64_t> newestDay_{0};

    std::vector<std::string> untidy_;  // folders of cameras whose turn is still to come

    // On the steady clock, when something is due again.
    std::int64_t nextPlan_ = 0;
    std::int64_t nextClearing_ = 0;
    std::int64_t nextTidying_ = 0;
    std::int64_t nextIndexes_ = 0;

    // These two are held over the disk.
    std::mutex countMutex_;  // all who find no room wait for one count
    std::mutex fileMutex_;   // one file at a time comes into the days, and none of their folders goes

    std::int64_t lastCount_ = INT64_MIN / 2, countPause_ = 0;  // on the steady clock
};

}  // namespace vexcore
