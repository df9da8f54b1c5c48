#pragma once

#include <atomic>
#include <mutex>
#include <string>

#include "vexcore/storage/RecordDirectory.h"

namespace vexcore {

/// Pictures on a disk, in a few files of equal size: as many as fit into the space that the application allows, and
/// never fewer than four.
class SnapshotDirectory : public RecordDirectory {
public:
    static constexpr std::int64_t FileSize = 64 << 20;

    SnapshotDirectory(const DirectorySettings& settings, std::shared_ptr<Disk> disk);

    bool hasRoom() const override { return freeSpace() > 0; }
    std::int64_t totalSpace() const override { return mostFiles() * FileSize; }
    std::int64_t freeSpace() const override { return (mostFiles() - stored_) * FileSize; }

    int createFile(const RecordRequest& request, RecordPlace& place) override;

protected:
    bool maintain() override;
    bool listUnlocked(const RecordDay& day, std::vector<OldRecord>& records) override;
    bool erase(const OldRecord& record) override;

private:
    std::int64_t mostFiles() const;
    bool countFiles();
    bool takeFile(const std::string& path);
    bool continues(const RecordRequest& request, RecordPlace& place);

    std::atomic<std::int64_t> stored_{0};         // files with pictures in them
    std::atomic<std::int64_t> limit_{INT32_MAX};  // what has turned out to fit on the disk
    std::int64_t nextCount_ = 0;                  // on the steady clock

    std::mutex fileMutex_;  // held over the disk: one file at a time comes or goes
};

/// Null for a disk that can't hold pictures, such as an FTP server.
std::shared_ptr<RecordDirectory> makeSnapshotDirectory(const DirectorySettings& settings);

}  // namespace vexcore
