#include "vexcore/storage/EarliestRecords.h"

#include <algorithm>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

constexpr std::int64_t LeastPause = 60 * quenor::Second;
constexpr std::int64_t LeastWithoutAny = 3 * quenor::Second;  // pictures can wait so long for room
constexpr int PauseForSearch = 20;                            // times as long as it took

}  // namespace

/// In seconds, as the clock on the wall tells it now: each disk is searched at another time, and somebody may have set
/// the clock in between.
std::int64_t EarliestRecords::searchTime() const {
    return (quenor::Clock::localWall() - (quenor::Clock::steady() - searchedAt_)) / quenor::Second;
}

/// By its time. A clock that is more than a day off says nothing.
bool EarliestRecords::isLaterThanSearch(const OldRecord& record) const {
    const std::int64_t searched = searchTime();
    return record.beginTime > searched && record.beginTime <= searched + quenor::SecondsPerDay;
}

std::optional<OldRecord> EarliestRecords::known() const {
    const std::lock_guard guard(mutex_);
    if (found_.empty()) return std::nullopt;
    OldRecord record = *found_.begin();
    record.latestBegin = isLaterThanSearch(record) ? searchTime() : record.beginTime;
    return record;
}

std::optional<OldRecord> EarliestRecords::first() {
    const auto record = known();
    if (record && (!isOutdated_ || quenor::Clock::steady() < quietUntil_)) return record;
    const std::lock_guard guard(searchMutex_);
    const bool isQuiet = quenor::Clock::steady() < quietUntil_;
    if (isQuiet ? !known() && !foundNone_ : !known() || isOutdated_) search();
    return known();
}

void EarliestRecords::add(const std::vector<OldRecord>& records) {
    const std::lock_guard guard(mutex_);
    for (const OldRecord& record : records) {
        // Among those of a camera that is ahead, it would go before all others that have come since the search.
        const bool isNext = foundNone_ || (found_.upper_bound(record) != found_.end() && !isLaterThanSearch(record));
        if (isNext && !passedOver_.contains(record)) found_.insert(record);
    }
    // Where there was none, others have come up as well of which nobody tells.
    if (foundNone_ && !records.empty()) isOutdated_ = true;
}

void EarliestRecords::keepReady(std::size_t count) {
    const std::lock_guard guard(searchMutex_);
    if (quenor::Clock::steady() < quietUntil_) return;
    {
        const std::lock_guard state(mutex_);
        if (found_.size() >= count) return;
    }
    search();
}

void EarliestRecords::search() {
    const std::int64_t begin = quenor::Clock::steady();
    isOutdated_ = false;
    std::vector<OldRecord> found = search_();
    const std::int64_t end = quenor::Clock::steady();
    const std::lock_guard guard(mutex_);
    std::erase_if(passedOver_, [&](const auto& passed) { return begin - passed.second > LeastPause; });
    std::erase_if(found, [this](const OldRecord& record) { return passedOver_.contains(record); });
    foundNone_ = found.empty();
    if (foundNone_) passedOver_.clear();  // next time they are all that there may be
    quietUntil_ = end + std::max(foundNone_ ? LeastWithoutAny : LeastPause, PauseForSearch * (end - begin));
    searchedAt_ = end;
    found_ = {found.begin(), found.end()};
}

bool EarliestRecords::forget(const OldRecord& record) {
    const std::lock_guard guard(mutex_);
    return found_.erase(record) > 0;
}

void EarliestRecords::passOver(const OldRecord& record) {
    const std::lock_guard guard(mutex_);
    found_.erase(record);
    passedOver_.insert_or_assign(record, quenor::Clock::steady());
}

}  // namespace vexcore
