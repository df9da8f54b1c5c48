#include "vexcore/storage/LockedDays.h"

#include <algorithm>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/Disk.h"

namespace vexcore {
namespace {

constexpr std::size_t DaysAtOnce = 50;
constexpr std::int64_t LongestWait = 60 * quenor::Second;

struct State {
    std::uint64_t sum = 0;  // of the times of all indexes
    bool isQuiet = true;    // before, another change may leave the same times

    State(Disk& disk, const RecordDay& day) {
        const std::int64_t now = quenor::Clock::wall();
        for (const IndexKind kind : AllIndexes) {
            quenor::FileState state;
            if (disk.presenceOf(day.index(kind), state) != Disk::Presence::Yes) continue;
            sum += state.modified;
            const std::int64_t time = state.modified / 1000;
            isQuiet &= time < now - quenor::Second || time > now;
        }
    }
    /// Never met again where it isn't sure, so that the day is read once more.
    std::uint64_t known() const { return isQuiet ? sum : sum - 1; }
};

}  // namespace

void LockedDays::add(Disk& disk, const RecordDay& day) {
    if (disk.hasIndexes() && disk.presenceOf(day.lockMark()) == Disk::Presence::Yes)
        days_[day] = {State(disk, day).known()};
}

void LockedDays::setKept(const RecordDay& day) {
    const auto known = days_.find(day);
    if (known != days_.end()) known->second.isKept = true;
}

bool LockedDays::addKept(Disk& disk, const RecordDay& day, const LockedDays& known) {
    const auto before = known.days_.find(day);
    if (before == known.days_.end() || !before->second.isKept) return false;
    if (State(disk, day).sum != before->second.state) return false;
    days_.insert(*before);
    return true;
}

std::vector<RecordDay> LockedDays::takeChanged(Disk& disk) {
    std::vector<RecordDay> changed;
    const std::int64_t now = quenor::Clock::steady();
    auto place = days_.lower_bound(next_);
    for (std::size_t i = 0; i < std::min(DaysAtOnce, days_.size()); ++i, ++place) {
        if (place == days_.end()) place = days_.begin();
        auto& [day, look] = *place;
        const State state(disk, day);
        if (state.sum == look.state) continue;
        if (look.changedSince == 0) look.changedSince = now;
        if (!state.isQuiet && now - look.changedSince < LongestWait) continue;
        look = {state.known()};
        changed.push_back(day);
    }
    next_ = place == days_.end() ? RecordDay() : place->first;
    return changed;
}

}  // namespace vexcore
