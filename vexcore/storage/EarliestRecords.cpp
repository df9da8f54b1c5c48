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

std::optional<OldRecord> EarliestRecords::known() const {
    const std::lock_guard guard(mutex_);
    if (found_.empty()) return std::nullopt;
    return found_.front();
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
    const auto isEarlier = [](const OldRecord& one, const OldRecord& other) { return one.beginTime < other.beginTime; };
    for (const OldRecord& record : records) {
        const auto [first, next] = std::equal_range(found_.begin(), found_.end(), record, isEarlier);
        const bool isKnown = passedOver_.contains(record) || std::find(first, next, record) != next;
        if (!isKnown && (next != found_.end() || foundNone_)) found_.insert(next, record);
    }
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
    found_.assign(found.begin(), found.end());
}

void EarliestRecords::forget(const OldRecord& record) {
    const std::lock_guard guard(mutex_);
    leaveOut(record);
}

void EarliestRecords::passOver(const OldRecord& record) {
    const std::lock_guard guard(mutex_);
    leaveOut(record);
    passedOver_.insert_or_assign(record, quenor::Clock::steady());
}

/// Mostly it is the first of tens of thousands.
void EarliestRecords::leaveOut(const OldRecord& record) {
    const auto known = std::find(found_.begin(), found_.end(), record);
    if (known != found_.end()) found_.erase(known);
}

}  // namespace vexcore
