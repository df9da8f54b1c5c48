#include "vexcore/storage/LockedDays.h"

#include <algorithm>
#include <utility>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/Disk.h"

namespace vexcore {
namespace {

constexpr std::size_t DaysAtOnce = 50;

}  // namespace

LockedDays::Change LockedDays::lastChange(Disk& disk, const RecordDay& day) {
    std::int64_t last = 0;
    for (const IndexKind kind : AllIndexes) {
        quenor::FileState state;
        if (disk.presenceOf(day.index(kind), state) == Disk::Presence::Yes) last = std::max(last, state.modified);
    }
    return {last, last / 1000 < quenor::Clock::wall() - quenor::Second};
}

void LockedDays::add(Disk& disk, const RecordDay& day) {
    if (disk.hasIndexes() && disk.presenceOf(day.lockMark()) == Disk::Presence::Yes) days_[day] = lastChange(disk, day);
}

std::vector<RecordDay> LockedDays::takeChanged(Disk& disk) {
    std::vector<RecordDay> changed;
    auto place = days_.lower_bound(next_);
    for (std::size_t i = 0; i < std::min(DaysAtOnce, days_.size()); ++i, ++place) {
        if (place == days_.end()) place = days_.begin();
        auto& [day, known] = *place;
        const Change last = lastChange(disk, day);
        if (std::exchange(known, last) != last) changed.push_back(day);
    }
    next_ = place == days_.end() ? RecordDay() : place->first;
    return changed;
}

}  // namespace vexcore
