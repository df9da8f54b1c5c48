#pragma once

#include <algorithm>
#include <atomic>
#include <limits>
#include <map>
#include <mutex>
#include <set>

#include "vexcore/storage/RecordDirectory.h"

namespace vexcore {

/// Recordings on a server that knows files and folders and no more: no index, nothing made beforehand, and nothing can
/// be locked there. The room is what the application allows, less what the recordings take. A server that has less says
/// so only by refusing what is written.
class PlainDirectory : public RecordDirectory {
public:
    using RecordDirectory::RecordDirectory;

    bool hasRoom() const override { return freeSpace() > settings().fileSize; }
    std::int64_t totalSpace() const override { return std::min<std::int64_t>(settings().usableSpace, limit_); }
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

    void forgetLimit(std::int64_t after);
    bool refusesLittle(const std::string& camera);
    bool refusesOnAndOn(const std::string& camera, std::int64_t now);

    std::atomic<std::int64_t> recorded_{0};  // bytes
    static constexpr std::int64_t Unlimited = std::numeric_limits<std::int64_t>::max();
    std::atomic<std::int64_t> limit_{Unlimited};  // of them, as far as the server has shown one
    std::atomic<bool> hasShownLimit_{false};      // once
    std::atomic<bool> keepsLimit_{false};         // as it costs a recording to find out whether it still holds
    std::atomic<std::int64_t> nextTry_{0};        // on the steady clock: until then it takes nothing
    std::mutex refusalMutex_;                     // for moments
    std::set<std::string> refused_;               // cameras, since it took something last
    struct Refusals {
        std::int64_t first = 0, last = 0;  // on the steady clock
    };
    std::map<std::string, Refusals> refusals_;  // of cameras of which it took nothing in between
    std::mutex newestMutex_;                    // for moments
    struct Newest {
        std::int64_t time = 0, asked = 0;  // on the steady clock
    };
    std::map<std::string, Newest> newest_;  // when the newest file of a camera began
    std::int64_t limitSince_ = 0;           // on the steady clock
    std::int64_t lastMeasuring_ = 0;        // on the steady clock; 0 until all was counted once
    std::int64_t measuringTime_ = 0;        // that it took
};

}  // namespace vexcore
