#pragma once

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>

#include "vexcore/storage/RecordDirectory.h"
#include "vexcore/storage/ServerLimit.h"

namespace vexcore {

/// Recordings on a server that knows files and folders and no more: no index, nothing made beforehand, and nothing can
/// be locked there. The room is what the application allows, less what the recordings take. A server that has less says
/// so only by refusing what is written.
class PlainDirectory : public RecordDirectory {
public:
    using RecordDirectory::RecordDirectory;

    bool hasRoom() const override { return freeSpace() > settings().fileSize; }
    std::int64_t totalSpace() const override { return std::min<std::int64_t>(settings().usableSpace, limit_.bytes()); }
    std::int64_t freeSpace() const override;

    int createFile(const RecordRequest& request, RecordPlace& place) override;
    std::int64_t lastTime(const RecordRequest& request) override;
    void countWritten(std::int64_t bytes, std::int64_t duration) override;
    bool recount() override;
    void takeBack(const RecordPlace& place, bool isRefused) override;
    bool isFullFor(const RecordPlace& place, std::int64_t taken) override;

protected:
    bool maintain() override;
    bool listUnlocked(const RecordDay& day, std::vector<OldRecord>& records) override;
    bool erase(const OldRecord& record) override;

private:
    bool isMeasuringDue() const;
    bool measure(int atOnce);
    std::optional<std::int64_t> measureDay(const RecordDay& day);

    bool refusesLittle(const std::string& camera);

    std::atomic<std::int64_t> recorded_{0};  // bytes
    std::atomic<bool> isOutdated_{false};    // that count
    ServerLimit limit_;
    std::mutex newestMutex_;  // for moments
    struct Newest {
        std::int64_t time = 0, asked = 0;  // on the steady clock
    };
    std::map<std::string, Newest> newest_;  // when the newest file of a camera began
    std::int64_t lastMeasuring_ = 0;        // on the steady clock; 0 until all was counted once
    std::int64_t measuringTime_ = 0;        // that it took
};

}  // namespace vexcore
