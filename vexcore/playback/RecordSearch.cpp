#include "vexcore/playback/RecordSearch.h"

#include <algorithm>

#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/playback/RecordRuns.h"

namespace vexcore {
namespace {

using quenor::SecondsPerDay;
constexpr std::int64_t ShortPause = 20;  // seconds without an alarm that belong to the alarms around them

int checkDisks(const Disks& disks, Disks& left) {
    left = readableOf(disks);
    return disks.empty() ? Result::RecordNoRoot : left.empty() ? Result::RecordDiskUnknown : 0;
}

/// Makes segments of a camera's stretches, which come in the order of their begin.
class SegmentMaker {
public:
    SegmentMaker(const RecordQuery& query, std::vector<RecordSegment>& segments)
        : query_(query), precision_(std::max<std::int64_t>(query.precision, 4)), segments_(segments) {}

    void add(RecordSegment next) {
        if ((query_.onlyAlarms && !next.isAlarm) || (query_.onlyLocked && !next.isLocked) || !clip(next)) return;
        const std::int64_t longest = query_.interval + 10;
        while (query_.interval > 0) {
            const bool goesOn = !segments_.empty() && joins(segments_.back(), next);
            const std::int64_t limit = (goesOn ? segments_.back().begin : next.begin) + longest;
            if (next.end <= limit) break;
            RecordSegment first = next;
            cut(first, next.begin, limit);
            next.size -= first.size;
            next.begin = limit;
            append(first);
        }
        append(next);
    }

private:
    void append(const RecordSegment& next) {
        const bool goesOn = !segments_.empty() && joins(segments_.back(), next);
        if (next.isAlarm || quietSince_ < 0) quietSince_ = next.isAlarm ? -1 : next.begin;
        if (!goesOn) {
            segments_.push_back(next);
            return;
        }
        segments_.back().end = std::max(segments_.back().end, next.end);
        segments_.back().size += next.size;
    }

    bool clip(RecordSegment& segment) const {
        const TimeSpan& time = query_.time;
        if (!time.touches(segment.begin, segment.end)) return false;
        cut(segment, std::max(segment.begin, time.begin), std::min(segment.end, time.end.value_or(segment.end)));
        return true;
    }

    /// The size of what is left is its share, about.
    static void cut(RecordSegment& segment, std::int64_t begin, std::int64_t end) {
        const std::int64_t length = segment.end - segment.begin;
        segment.begin = begin;
        segment.end = end;
        const double share = length == 0 ? 1 : static_cast<double>(end - begin) / length;
        if (share < 1) segment.size = static_cast<std::int64_t>(segment.size * share);
    }

    bool joins(const RecordSegment& last, const RecordSegment& next) const {
        const std::int64_t gap = next.begin - last.end;
        if (gap > precision_ || last.encoderType != next.encoderType || last.isLocked != next.isLocked) return false;
        if (query_.interval > 0 && next.begin - last.begin >= query_.interval + 10) return false;
        // Gaps or the ends of files may divide it.
        const std::int64_t quietSince = quietSince_ < 0 ? next.begin : quietSince_;
        const bool isPause = last.isAlarm && !next.isAlarm && next.end - quietSince < ShortPause;
        return last.isAlarm == next.isAlarm || isPause;
    }

    const RecordQuery& query_;
    const std::int64_t precision_;
    std::vector<RecordSegment>& segments_;
    std::int64_t quietSince_ = -1;  // when something was recorded without an alarm behind the last one
};

/// When the last recording of a day began. A camera may have had two addresses on that day.
std::int64_t lastBegin(Disk& disk, const RecordDay& day) {
    std::vector<quenor::FolderEntry> files;
    disk.list(day.folder(), files);
    std::int64_t last = *parseDayName(day.day);
    for (const auto& file : files) {
        if (const auto name = parseRecordFileName(file.name, day.source)) last = std::max(last, name->beginTime);
    }
    return last;
}

void searchFolders(const SourceFolders& folders, const RecordQuery& query, std::vector<RecordSegment>& segments) {
    const RecordTimeline timeline(folders, query.time);
    if (query.precision >= SecondsPerDay) {
        for (const std::string& day : timeline.days()) {
            const std::int64_t begin = *parseDayName(day);
            if (begin + SecondsPerDay <= query.time.begin) continue;
            segments.push_back({.begin = begin, .end = begin + SecondsPerDay - 1});
        }
        return;
    }
    SegmentMaker maker(query, segments);
    for (const std::string& day : timeline.days()) {
        const auto runs = findRuns(timeline, day);
        for (const RecordRun& run : *runs) {
            maker.add(
                {run.begin, run.end, run.isLocked, run.alarms.containsAny(query.alarms), run.size, run.encoderType});
        }
    }
}

}  // namespace

int searchRecords(const Disks& disks, const RecordQuery& query, std::vector<RecordFindings>& found) {
    Disks left;
    if (const int result = checkDisks(disks, left); result != 0) return result;
    bool isNothing = true;
    for (const auto& [source, folders] : findSources(left, query.cameras)) {
        found.push_back({source, {}});
        searchFolders(folders, query, found.back().segments);
        isNothing = isNothing && found.back().segments.empty();
    }
    return isNothing ? findObstacle(disks, query.cameras, query.time.firstDay(), query.time.lastDay()) : 0;
}

int searchDays(const Disks& disks, const CameraChoice& cameras, const TimeSpan& time, std::set<std::string>& days) {
    Disks left;
    if (const int result = checkDisks(disks, left); result != 0) return result;
    for (const auto& disk : left) {
        forEachDay(*disk, cameras, dayName(time.begin), time.lastDay(), [&](const RecordDay& day) {
            days.insert(day.day);
            return true;
        });
    }
    return days.empty() ? findObstacle(disks, cameras, dayName(time.begin), time.lastDay()) : 0;
}

int countRecords(const Disks& disks, const CameraChoice& cameras, RecordCounts& counts, const std::string& firstDay,
                 const std::string& lastDay) {
    Disks left;
    if (const int result = checkDisks(disks, left); result != 0) return result;
    bool isComplete = true;
    for (const auto& disk : left) {
        isComplete &= forEachDay(*disk, cameras, firstDay, lastDay, [&](const RecordDay& day) {
            const auto index = DayIndex::of(disk, day);
            const auto entries = index->read();
            if (entries == nullptr) isComplete &= disk->presenceOf(index->path()) == Disk::Presence::No;
            if (entries == nullptr || entries->empty()) return true;
            counts.days.insert(day.day);
            counts.files += static_cast<int>(entries->size());
            return true;
        });
    }
    return isComplete ? 0 : Result::RecordIoError;
}

int countOutdatedDays(const Disks& disks, std::int64_t now, std::vector<KeptCamera>& cameras) {
    int result = 0;
    for (KeptCamera& camera : cameras) {
        const auto choice = CameraChoice::wherever({camera.deviceId, "", camera.camera});
        const std::string newest = dayName(now - (camera.keepDays + 1) * SecondsPerDay);
        RecordCounts counts;
        const int past = countRecords(disks, choice, counts, "", newest);
        const int future = countRecords(disks, choice, counts, dayName(now + SecondsPerDay));
        camera.outdatedDays = static_cast<int>(counts.days.size());
        for (const int failure : {past, future}) result = result == 0 ? failure : result;
    }
    return result;
}

int searchCameras(const Disks& disks, const std::string& day, std::vector<RecordSource>& cameras) {
    Disks left;
    if (const int result = checkDisks(disks, left); result != 0) return result;
    if (!parseDayName(day)) return Result::RecordInvalidDate;
    std::set<RecordSource> found;
    for (const auto& disk : left) {
        forEachDay(*disk, {}, day, day, [&](const RecordDay& place) {
            std::vector<quenor::FolderEntry> files;
            disk->list(place.folder(), files);
            const bool any =
                std::any_of(files.begin(), files.end(), [](const auto& f) { return isRecordFile(f.name); });
            if (any) found.insert(*parseSourceFolder(place.source));
            return true;
        });
    }
    cameras.assign(found.begin(), found.end());
    return found.empty() ? findObstacle(disks, {}, day, day) : 0;
}

int searchLimits(const Disks& disks, const CameraChoice& camera, std::int64_t& first, std::int64_t& last) {
    Disks left;
    if (!camera.isOneCamera()) return Result::InvalidDevice;
    if (const int result = checkDisks(disks, left); result != 0) return result;
    RecordTimeline timeline(left, camera);
    timeline.load();
    first = last = 0;
    for (const std::string& day : timeline.days()) {
        for (const TimelineFile& file : timeline.filesOf(day)) {
            if (first == 0 || file.entry->head.beginTime < first) first = file.entry->head.beginTime;
        }
        if (first != 0) break;
    }
    for (auto day = timeline.days().rbegin(); day != timeline.days().rend() && last == 0; ++day) {
        for (const TimelineFile& file : timeline.filesOf(*day)) last = std::max(last, file.entry->endTime());
    }
    return first == 0 ? Result::RecordQueryFailed : 0;
}

int searchHistory(const Disks& disks, std::vector<std::pair<RecordSource, std::int64_t>>& cameras) {
    Disks left;
    if (const int result = checkDisks(disks, left); result != 0) return result;
    for (const auto& disk : left) {
        std::vector<std::string> folders;
        listSources(*disk, {}, folders);
        for (const std::string& folder : folders) {
            std::vector<std::string> days;
            listDays(*disk, folder, "", "", days);
            const RecordSource source = *parseSourceFolder(folder);
            const std::int64_t time = days.empty() ? 0 : lastBegin(*disk, {disk->root(), folder, days.back()});
            const auto known = std::find_if(cameras.begin(), cameras.end(),
                                            [&](const auto& camera) { return camera.first.isSameCamera(source); });
            if (known == cameras.end()) {
                cameras.emplace_back(source, time);
            } else if (time > known->second) {
                *known = {source, time};
            }
        }
    }
    return cameras.empty() ? findObstacle(disks, {}) : 0;
}

}  // namespace vexcore
