#pragma once

#include <atomic>
#include <deque>
#include <mutex>

#include "vexcore/storage/RecordDirectory.h"
#include "vexcore/storage/RecordPool.h"

namespace vexcore {

/// Recordings on a disk that has files made beforehand and an index for each camera's day.
class IndexedDirectory : public RecordDirectory {
public:
    IndexedDirectory(const DirectorySettings& settings, std::shared_ptr<Disk> disk);

    bool hasRoom() const override { return pool_.freeCount() > 0; }
    std::int64_t totalSpace() const override { return pool_.madeCount() * fileSize_; }
    std::int64_t freeSpace() const override { return pool_.freeCount() * fileSize_; }

    int createFile(const RecordRequest& request, RecordPlace& place) override;
    std::int64_t lastEnd(const RecordRequest& request) override;
    void takeBack(const RecordPlace& place) override;
    std::optional<OldRecord> earliest(const std::vector<SourcePolicy>& policies) override;
    bool recycle(const OldRecord& record) override;
    std::int64_t newestDay() const override { return newestDay_; }

    /// Deletes what began before a time on a day, of all cameras but those that keep theirs for some days; at most so
    /// many files, if that is above 0. The number that went. Whoever wants room by whole days calls it, nobody here
    /// does.
    int deleteDay(const std::vector<SourcePolicy>& policies, const std::string& day, std::int64_t before, int most);

protected:
    bool maintain() override;
    void deleteOlder(const RecordDay& day, std::int64_t time) override;

private:
    bool prepare();
    bool planFiles();
    void makeFiles();
    void emptyClearedFolders();
    void tidyDays();
    void removeIfEmpty(const RecordDay& day);
    bool repair(const RecordDay& day);
    std::optional<IndexEntry> lastEntry(const RecordRequest& request, const RecordDay& day);
    void collectEarliest(const std::vector<SourcePolicy>& policies);

    const std::int64_t fileSize_;
    const std::int64_t fileLimit_;  // how much of it is filled
    RecordPool pool_;
    int wantedFiles_ = 0;
    std::atomic<std::int64_t> newestDay_{0};

    // On the steady clock, when something is due again.
    std::int64_t nextClearing_ = 0;
    std::int64_t nextTidying_ = 0;

    std::mutex dayMutex_;  // no day's folder goes while a file comes into it

    std::mutex earliestMutex_;
    std::deque<OldRecord> earliest_;
};

}  // namespace vexcore
