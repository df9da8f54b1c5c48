#pragma once

#include <atomic>
#include <mutex>
#include <set>
#include <string>

#include "vexcore/storage/ClockJump.h"
#include "vexcore/storage/RecordDirectory.h"

namespace vexcore {

/// Recordings on a server that knows files and folders and no more: no index, nothing made beforehand, and nothing can
/// be locked there. The room is what the application allows, less what the recordings take.
class PlainDirectory : public RecordDirectory {
public:
    using RecordDirectory::RecordDirectory;

    void stop() override { stopped_ = true; }

    bool isUsable() const override { return ready_ && disk_->state() == Disk::Usable && settings().isEnabled; }
    bool hasRoom() const override { return freeSpace() > settings().fileSize; }
    std::int64_t totalSpace() const override { return settings().usableSpace; }
    std::int64_t freeSpace() const override;

    int createFile(const RecordRequest& request, RecordPlace& place) override;
    std::optional<OldRecord> earliest(const std::vector<SourcePolicy>& policies) override;
    bool recycle(const OldRecord& record) override;
    void deleteOutdated(const std::vector<SourcePolicy>& policies, std::int64_t now) override;
    void countWritten(std::int64_t bytes, std::int64_t duration) override;

protected:
    bool look(StorageListener* listener) override;

private:
    bool measure();
    void removeEmptyDays();

    std::atomic<bool> ready_{false};
    std::atomic<bool> stopped_{false};
    std::atomic<std::int64_t> recorded_{0};  // bytes
    std::int64_t nextMeasuring_ = 0;
    std::int64_t nextTidying_ = 0;
    ClockWatch clockWatch_;
    std::atomic<std::int64_t> ageCountsFrom_{0};

    std::mutex refusedMutex_;
    std::set<std::string> refused_;  // files that the server didn't delete; they are tried again after a while
};

}  // namespace vexcore
