#include "vexcore/playback/RecordCopies.h"

#include <algorithm>
#include <numeric>
#include <unordered_set>

namespace vexcore {
namespace {

constexpr std::int64_t MostCompared = 20'000'000;  // parts; a day has 86,400, and each is looked at once or twice
constexpr std::int64_t Reading = 1000;             // so many parts are compared while two files are opened

/// A part of a file that begins when a copy does.
struct Begin {
    std::int64_t time = 0;
    std::size_t file = 0, part = 0;
};

std::vector<Begin> findBegins(const std::vector<TimelineFile>& files) {
    std::unordered_set<std::int64_t> times;
    for (const TimelineFile& file : files) {
        if (file.isCopy) times.insert(file.entry->head.beginTime);
    }
    std::vector<Begin> begins;
    for (std::size_t file = 0; !times.empty() && file < files.size(); ++file) {
        const IndexEntry& entry = *files[file].entry;
        for (std::size_t part = 0; part < entry.items.size(); ++part) {
            const std::int64_t time = entry.head.beginTime + entry.items[part].time;
            if (times.contains(time)) begins.push_back({time, file, part});
        }
    }
    std::ranges::stable_sort(begins, {}, &Begin::time);
    return begins;
}

/// Compares the parts of a day's files. An index that nobody has written honestly may have millions that look alike, so
/// at some time it says no to all.
class PartComparison {
public:
    bool isOver() const { return left_ <= 0; }

    /// Whether a file holds all parts of a copy, one behind the other, from that part on. A part of the copy may be
    /// several of the file.
    bool holds(const TimelineFile& file, std::size_t part, const TimelineFile& copy) {
        --left_;
        if (isOver() || copy.entry->endTime() > file.entry->endTime() || copy.day.source != file.day.source ||
            copy.entry->head.daylightSaving != file.entry->head.daylightSaving) {
            return false;
        }
        const auto& parts = file.entry->items;
        const std::int64_t offset = parts[part].offset;
        const std::int32_t time = parts[part].time;
        const auto isNextAt = [&](std::int64_t place) {
            for (; part < parts.size() && parts[part].offset - offset < place; ++part) --left_;
            --left_;
            return !isOver() && (part < parts.size() ? parts[part].offset : file.entry->dataSize()) - offset == place;
        };
        const auto& items = copy.entry->items;
        const auto isSame = [&](const IndexItem& item) {
            return isNextAt(item.offset) && part < parts.size() && parts[part].time - time == item.time;
        };
        if (!std::all_of(items.begin(), items.end(), isSame) || !isNextAt(copy.entry->dataSize())) return false;
        left_ -= Reading;
        return true;
    }

private:
    std::int64_t left_ = MostCompared;
};

}  // namespace

void leaveOutCopies(std::vector<TimelineFile>& files, const CopyJudge& isRepeated) {
    const std::vector<Begin> begins = findBegins(files);
    if (begins.empty()) return;
    std::vector<std::size_t> places(files.size()), copies;
    std::iota(places.begin(), places.end(), 0);
    std::ranges::copy_if(places, std::back_inserter(copies), [&](std::size_t i) { return files[i].isCopy; });
    // The largest first: what none of them holds, no smaller one does.
    std::ranges::stable_sort(copies, std::greater(), [&](std::size_t i) { return files[i].entry->dataSize(); });
    std::vector<bool> isWanted(files.size(), true);
    for (const std::size_t copy : copies) isWanted[copy] = false;
    PartComparison comparison;
    for (const std::size_t copy : copies) {
        const auto [first, last] =
            std::ranges::equal_range(begins, files[copy].entry->head.beginTime, {}, &Begin::time);
        const auto known = comparison.isOver() ? last : std::find_if(first, last, [&](const Begin& begin) {
            return isWanted[begin.file] && comparison.holds(files[begin.file], begin.part, files[copy]) &&
                   isRepeated(files[begin.file], files[copy]);
        });
        isWanted[copy] = known == last;
        if (known == last || !files[known->file].isCopy || places[known->file] < places[copy]) continue;
        places[known->file] = places[copy];
        files[known->file].goesOn = files[copy].goesOn;
    }
    std::vector<TimelineFile> wanted(files.size());
    for (std::size_t i = 0; i < files.size(); ++i) {
        if (isWanted[i]) wanted[places[i]] = std::move(files[i]);
    }
    std::erase_if(wanted, [](const TimelineFile& file) { return file.entry == nullptr; });
    files.swap(wanted);
}

}  // namespace vexcore
