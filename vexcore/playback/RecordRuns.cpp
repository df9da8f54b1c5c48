#include "vexcore/playback/RecordRuns.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <utility>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/StorageLog.h"

namespace vexcore {
namespace {

constexpr std::size_t MostRuns = 2 << 20;
constexpr std::int64_t RecentDays = 15, BetweenRounds = 900 * quenor::Second;
constexpr std::int64_t ShortestQuiet = 1'000'000'000;  // ns; two changes within a few ms leave the same time

void addRuns(const IndexEntry& entry, RecordRuns& runs) {
    const std::size_t first = runs.size();
    for (const IndexItem& item : entry.items) {
        const auto begin = static_cast<std::uint32_t>(entry.head.beginTime + item.time);
        const std::uint32_t end = begin + item.duration;
        RecordRun* last = runs.size() == first ? nullptr : &runs.back();
        const bool goesOn = last != nullptr && begin <= last->end + SmallestGap && last->isLocked == item.isLocked &&
                            last->alarms == item.alarms;
        if (goesOn) {
            last->end = std::max(last->end, end);
            last->size += item.size;
        } else {
            runs.push_back({begin, end, item.size, item.alarms,
                            static_cast<std::uint8_t>(entry.head.stream.encoderType), item.isLocked});
        }
    }
}

/// Days that were asked for lately. When it gets too many, those go that nobody has asked for since it did last.
class Memory {
public:
    struct Day {
        std::vector<IndexState> indexes;
        std::shared_ptr<const RecordRuns> runs;
    };

    std::shared_ptr<const RecordRuns> find(const std::vector<IndexState>& indexes) {
        const std::lock_guard guard(mutex_);
        for (auto* days : {&recent_, &older_}) {
            const auto known = days->find(indexes.front().path);
            if (known == days->end() || known->second.indexes != indexes) continue;
            const Day day = known->second;
            if (days == &older_) hold(day);
            return day.runs;
        }
        return nullptr;
    }

    void add(const Day& day) {
        const std::lock_guard guard(mutex_);
        hold(day);
    }

private:
    void hold(const Day& day) {
        Day& place = recent_[day.indexes.front().path];
        count_ += day.runs->size() + 1;
        count_ -= place.runs == nullptr ? 0 : place.runs->size() + 1;
        place = day;
        if (count_ < MostRuns / 2) return;
        older_ = std::move(recent_);
        recent_.clear();
        count_ = 0;
    }

    std::mutex mutex_;
    std::map<std::string, Day> recent_, older_;  // by the first index
    std::size_t count_ = 0;                      // of the runs in the recent ones, and of these
};

}  // namespace

std::shared_ptr<const RecordRuns> findRuns(const RecordTimeline& timeline, const std::string& day) {
    static auto& memory = *new Memory;  // never destroyed: applications search until the very end
    const std::vector<IndexState> indexes = timeline.indexesOf(day);
    if (indexes.empty()) return std::make_shared<RecordRuns>();
    if (auto known = memory.find(indexes)) return known;
    const auto runs = std::make_shared<RecordRuns>();
    std::vector<TimelineFile> files;
    const bool isWhole = timeline.readDay(day, files);
    for (const TimelineFile& file : files) addRuns(*file.entry, *runs);
    std::stable_sort(runs->begin(), runs->end(), [](const auto& a, const auto& b) { return a.begin < b.begin; });
    runs->shrink_to_fit();
    const std::int64_t now = quenor::Clock::wall() * 1000;
    const bool isQuiet = std::all_of(indexes.begin(), indexes.end(), [&](const IndexState& index) {
        return index.modified < now - ShortestQuiet || index.modified > now;
    });
    // Otherwise what couldn't be read for a moment would be missing until its index changes, which may be never.
    if (isQuiet && isWhole) memory.add({indexes, runs});
    return runs;
}

void RecentRuns::readNext(const Disks& disks, const std::function<bool()>& goesOn) {
    if (waiting_.empty()) {
        if (quenor::Clock::steady() < nextRound_) return;
        nextRound_ = quenor::Clock::steady() + BetweenRounds;
        for (FoundSource& found : findSources(disks, {})) waiting_.push_back(std::move(found.source));
        cameras_ = waiting_.size();
        segments_ = 0;
    }
    if (waiting_.empty()) return;
    const std::int64_t now = quenor::Clock::localWall() / quenor::Second;
    const std::string today = dayName(now);
    RecordTimeline timeline(disks, waiting_.back(), {now - RecentDays * quenor::SecondsPerDay, now});
    waiting_.pop_back();
    timeline.load();
    for (const std::string& day : timeline.days()) {
        if (!goesOn()) return;
        if (day < today)
            segments_ += findRuns(timeline, day)->size();  // today's would have changed until somebody asks
    }
    if (!waiting_.empty() || std::exchange(logged_, segments_) == segments_) return;
    SegmentLog.write(
        "", std::to_string(segments_) + " segments of " + std::to_string(cameras_) + " cameras are ready for searches");
}

}  // namespace vexcore
