#pragma once

#include <atomic>
#include <mutex>
#include <set>
#include <string>

#include "vexcore/storage/RecordDirectory.h"

namespace vexcore {

/// Recordings on a server that knows files and folders and no more: no index, nothing made beforehand, and nothing can
/// be locked there. The room is what the application allows, less what the recordings take.
class PlainDirectory : public RecordDirectory {
public:
    using RecordDirectory::RecordDirectory;

    bool hasRoom() const override { return freeSpace() > settings().fileSize; }
    std::int64_t totalSpace() const override { return settings().usableSpace; }
    std::int64_t freeSpace() const override;

    int createFile(const RecordRequest& request, RecordPlace& place) override;
    std::optional<OldRecord> earliest(const std::vector<SourcePolicy>& policies) override;
    bool recycle(const OldRecord& record) override;
    void countWritten(std::int64_t bytes, std::int64_t duration) override;

protected:
    bool maintain() override;
    void deleteOlder(const RecordDay& day, std::int64_t time) override;

private:
    bool measure();
    void removeEmptyDays();

    std::atomic<std::int64_t> recorded_{0};  // bytes
    std::int64_t nextMeasuring_ = 0;
    std::int64_t nextTidying_ = 0;

    std::mutex refusedMutex_;
    std::set<std::string> refused_;  // files that the server didn't delete; they are tried again after a while
};

}  // namespace vexcore
