#pragma once

#include <atomic>
#include <cstddef>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

#include "vexcore/storage/OldRecord.h"

namespace vexcore {

/// The earliest recordings of a disk that may make room. They are looked for once for all who need some; whoever comes
/// meanwhile waits for the answer, and "none" holds for some seconds, or longer where the search takes long, so that a
/// disk full of evidence isn't searched for each picture.
class EarliestRecords {
public:
    /// Finds some of the earliest, which may take long.
    using Search = std::function<std::vector<OldRecord>()>;
    explicit EarliestRecords(Search search) : search_(std::move(search)) {}

    /// The earliest recording. It stays the answer until somebody says what became of it.
    std::optional<OldRecord> first();
    /// More of them have come up since. Those that are later than all known ones are found when their turn comes.
    void add(const std::vector<OldRecord>& records);
    /// More may go than was known. They are looked for soon.
    void outdate() { isOutdated_ = true; }
    /// Looks for more before somebody needs it, when fewer are left.
    void keepReady(std::size_t count);
    /// False when somebody has done so before.
    bool forget(const OldRecord& record);
    /// Somebody has locked it or uses it. It isn't the answer again before a while has passed, or "none" was.
    void passOver(const OldRecord& record);

private:
    struct ByTime {
        bool operator()(const OldRecord& one, const OldRecord& other) const {
            return one.beginTime == other.beginTime ? one < other : one.beginTime < other.beginTime;
        }
    };
    std::int64_t searchTime() const;
    bool isLaterThanSearch(const OldRecord& record) const;
    std::optional<OldRecord> known() const;
    void search();

    const Search search_;
    std::mutex searchMutex_;                   // held over the disk: one search at a time
    std::atomic<std::int64_t> quietUntil_{0};  // on the steady clock, as the following
    std::atomic<bool> foundNone_{false}, isOutdated_{false};

    mutable std::mutex mutex_;                      // for moments
    std::set<OldRecord, ByTime> found_;             // tens of thousands, where files are small
    std::int64_t searchedAt_ = 0;                   // on the steady clock
    std::map<OldRecord, std::int64_t> passedOver_;  // since when
};

}  // namespace vexcore
