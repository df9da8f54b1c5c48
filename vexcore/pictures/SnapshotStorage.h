#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "vexcore/pictures/SnapshotWriter.h"
#include "vexcore/storage/IRecordStorage.h"
#include "vexcore/storage/RecordDirectories.h"

namespace vexcore {

/// Stores the pictures of one camera, in as many files as it takes. For a program that takes pictures: the library
/// itself only records.
class SnapshotStorage : public IRecordStorage {
public:
    static constexpr int LargestPicture = 10'485'759;

    /// The directories are those of makeSnapshotDirectory.
    explicit SnapshotStorage(RecordDirectories& directories) : directories_(directories) {}
    ~SnapshotStorage() override { close(); }

    /// Colons in the address become hyphens, as in the names of files. Backup disks are never used.
    int open(const RecordSource& source, bool isBackup) override;
    /// One picture. Without a reason it counts as taken by plan.
    int write(const RecordBlock& block) override;
    void close() override;

private:
    int store(Bytes picture, std::int64_t time, int policyType);
    int startFile(std::int64_t time);

    RecordDirectories& directories_;
    std::mutex mutex_;
    RecordSource source_;
    bool isOpen_ = false;
    bool mayContinue_ = true;  // the last file, when it is the first one since the storage was opened
    std::shared_ptr<RecordDirectory> directory_;
    std::unique_ptr<SnapshotWriter> writer_;
};

}  // namespace vexcore
