#pragma once

#include <atomic>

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
    void countWritten(std::int64_t bytes, std::int64_t duration) override;

protected:
    bool maintain() override;
    void listUnlocked(const RecordDay& day, std::vector<OldRecord>& records) override;
    bool erase(const OldRecord& record) override;

private:
    bool measure(int atOnce);
    std::optional<std::int64_t> measureDay(const RecordDay& day);

    std::atomic<std::int64_t> recorded_{0};  // bytes
    std::int64_t nextMeasuring_ = 0;         // on the steady clock; 0 until all was counted once
};

}  // namespace vexcore
