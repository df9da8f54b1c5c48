#include "vexcore/pictures/SnapshotSearch.h"

#include <algorithm>
#include <functional>

#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/domain/SnapshotName.h"
#include "vexcore/pictures/SnapshotFiles.h"
#include "vexcore/pictures/SnapshotIndex.h"

namespace vexcore {
namespace {

struct Place {
    const std::shared_ptr<Disk>& disk;
    const RecordDay& day;
};

bool matches(const SnapshotQuery& query, std::int64_t time, const SnapshotIndexEntry& picture) {
    return !picture.isDeleted && time >= query.begin && (query.end == 0 || time < query.end) &&
           (query.policyTypes == 0 || (query.policyTypes & picture.policyType) != 0);
}

/// Visits all files that may hold such pictures. A file grows until it is full, maybe for days, so the name of its day
/// tells only when it began.
int forEachFile(const Disks& disks, const SnapshotQuery& query,
                const std::function<bool(const Place&, const SnapshotFileEntry&)>& visit) {
    if (disks.empty()) return Result::RecordNoRoot;
    int result = 0;
    const std::string last = query.end == 0 ? "" : dayName(query.end / 1000 + quenor::SecondsPerDay);
    for (const auto& disk : disks) {
        const auto visitDay = [&](const RecordDay& day) {
            std::vector<SnapshotFileEntry> files;
            bool done = SnapshotIndex(disk, day).read(files);
            for (const SnapshotFileEntry& file : files)
                done &= file.lastTime() < query.begin || visit({disk, day}, file);
            if (!done) result = Result::RecordQueryFailed;
            return true;
        };
        if (isUnused(*disk, SnapshotTop)) continue;
        if (!forEachDay(*disk, query.cameras, "", last, visitDay, SnapshotTop)) result = Result::RecordQueryFailed;
    }
    return result;
}

}  // namespace

int searchSnapshots(const Disks& disks, const SnapshotQuery& query, std::vector<StoredSnapshot>& found) {
    const int result = forEachFile(disks, query, [&](const Place& place, const SnapshotFileEntry& file) {
        const RecordSource source = *parseSourceFolder(place.day.source);
        for (const SnapshotIndexEntry& picture : file.pictures) {
            const std::int64_t time = file.timeOf(picture);
            if (!matches(query, time, picture)) continue;
            const SnapshotName name{source.deviceId, source.deviceIp, source.camera, time, picture.policyType};
            found.push_back({source, name.toString(), time, picture.length, picture.policyType});
        }
        return true;
    });
    std::stable_sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.time < b.time; });
    return result;
}

int readSnapshot(const Disks& disks, const RecordSource& source, std::int64_t time, std::string& picture) {
    const SnapshotQuery query{source, time, time + 1, 0};
    std::string bytes;
    const int result = forEachFile(disks, query, [&](const Place& place, const SnapshotFileEntry& file) {
        std::int64_t offset = 0;
        for (const SnapshotIndexEntry& entry : file.pictures) {
            if (bytes.empty() && matches(query, file.timeOf(entry), entry)) {
                const auto data = place.disk->open(place.day.file(file.fileName), FileUse::Play);
                bytes.resize(entry.length);
                if (data == nullptr || data->read(bytes.data(), bytes.size(), offset) != entry.length) {
                    bytes.clear();
                    return false;
                }
            }
            offset += entry.length;
        }
        return true;
    });
    if (bytes.empty()) return result != 0 ? result : Result::RecordNoData;
    picture.swap(bytes);
    return 0;
}

int deleteSnapshots(const Disks& disks, const SnapshotQuery& query) {
    return forEachFile(disks, query, [&](const Place& place, const SnapshotFileEntry& file) {
        const SnapshotIndex index(place.disk, place.day);
        bool done = true;
        bool isEmpty = true;
        for (std::size_t i = 0; i < file.pictures.size(); ++i) {
            const bool goes = matches(query, file.timeOf(file.pictures[i]), file.pictures[i]);
            if (goes) done &= index.markDeleted(file, i);
            isEmpty &= goes || file.pictures[i].isDeleted;
        }
        // One that is still written to stays, and goes when it is the earliest.
        if (done && isEmpty && !file.pictures.empty()) recycleSnapshots(place.disk, place.day, file.fileName);
        return done;
    });
}

}  // namespace vexcore
