#include "vexcore/storage/RecordTimeline.h"

#include <algorithm>
#include <deque>

#include "platform/TimeUnits.h"
#include "vexcore/storage/DayWalk.h"

namespace vexcore {
namespace {

using quenor::SecondsPerHour;

/// When a file began, without the jumps that a wall clock makes in spring and autumn.
std::int64_t orderOf(const TimelineFile& file) {
    return file.entry->head.beginTime - (file.entry->head.daylightSaving != 0 ? SecondsPerHour : 0);
}

}  // namespace

bool RecordTimeline::load() {
    days_.clear();
    folders_.clear();
    for (const auto& disk : disks_) {
        std::vector<std::string> folders;
        if (disk->state() == Disk::Failed || !listSources(*disk, source_, folders)) continue;
        for (const std::string& folder : folders) {
            std::vector<std::string> days;
            listDays(*disk, folder, "", "", days);
            days_.insert(days.begin(), days.end());
            folders_.emplace_back(disk, folder);
        }
    }
    return !folders_.empty();
}

bool RecordTimeline::isGrowingSince(const std::string& first) const {
    for (auto day = days_.lower_bound(first); day != days_.end(); ++day) {
        for (const auto& [disk, folder] : folders_) {
            if (DayIndex::of(disk, {disk->root(), folder, *day})->isGrowing()) return true;
        }
    }
    return false;
}

std::vector<TimelineFile> RecordTimeline::filesOf(const std::string& day) const {
    std::vector<std::deque<TimelineFile>> indexes;
    for (const auto& [disk, folder] : folders_) {
        if (disk->state() == Disk::Failed) continue;
        const RecordDay place{disk->root(), folder, day};
        for (const IndexKind kind : {IndexKind::Main, IndexKind::Repaired, IndexKind::Backup}) {
            const auto index = DayIndex::of(disk, place, kind);
            const auto entries = index->read();
            if (entries == nullptr) continue;
            indexes.emplace_back();
            for (const IndexEntry& entry : *entries) {
                if (!entry.items.empty()) indexes.back().push_back({disk, place, index, {entries, &entry}});
            }
        }
    }
    // What stands in one index keeps its order: it is the order of recording, whatever the clock said.
    std::vector<TimelineFile> files;
    while (true) {
        std::deque<TimelineFile>* first = nullptr;
        for (auto& index : indexes) {
            if (index.empty() || (first != nullptr && orderOf(first->front()) <= orderOf(index.front()))) continue;
            first = &index;
        }
        if (first == nullptr) return files;
        files.push_back(std::move(first->front()));
        first->pop_front();
    }
}

}  // namespace vexcore
