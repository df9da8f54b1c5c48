#include "vexcore/storage/PlainDirectory.h"

#include <iterator>
#include <map>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/storage/DayWalk.h"

namespace vexcore {
namespace {

using quenor::Second;
using quenor::SecondsPerDay;

constexpr std::int64_t HalfHour = quenor::MicrosecondsPerHour / 2;

/// Adds the recorded files of a day in the order of their begin. False when the server can't list them.
bool listFiles(Disk& disk, const RecordDay& day, std::vector<OldRecord>& files) {
    std::vector<quenor::FolderEntry> entries;
    if (!disk.list(day.folder(), entries)) return false;
    std::map<std::int64_t, std::vector<std::string>> names;
    for (const auto& entry : entries) {
        const auto name = entry.isFolder ? std::nullopt : parseRecordFileName(entry.name, day.source);
        if (name) names[name->beginTime].push_back(entry.name);
    }
    for (auto second = names.begin(); second != names.end(); ++second) {
        // A file ended when the next one began, or with its day.
        const auto next = std::next(second);
        const std::int64_t end = next != names.end() ? next->first : *parseDayName(day.day) + SecondsPerDay;
        for (const std::string& name : second->second)
            files.push_back({day, IndexKind::Main, name, second->first, end});
    }
    return true;
}

}  // namespace

std::int64_t PlainDirectory::freeSpace() const { return (settings().usableSpace - recorded_) / 100 * 99; }

void PlainDirectory::countWritten(std::int64_t bytes, std::int64_t duration) {
    RecordDirectory::countWritten(bytes, duration);
    recorded_ += bytes;
}

bool PlainDirectory::maintain() {
    const bool isThere = disk_->check() == Disk::Usable;
    if (!isThere) isPrepared_ = false;
    const std::int64_t now = quenor::Clock::steady();
    const bool isDue = now >= nextMeasuring_;
    if (isThere && (!isPrepared_ || isDue) && !stopped_) {
        const std::string records = RecordDay::recordFolder(disk_->root());
        // A server that was away for a moment has what it had: cameras needn't wait until all is counted anew.
        isPrepared_ = settings().usableSpace > 0 && disk_->makeFolder(records) && (!isDue || measure());
        if (isPrepared_ && isDue) nextMeasuring_ = now + HalfHour;
    }
    if (isPrepared_ && now >= nextTidying_) {
        nextTidying_ = now + 48 * HalfHour;
        removeEmptyDays();
    }
    return isPrepared_;
}

/// Counts what the recordings take. A folder that can't be listed counts as a failure, not as empty.
bool PlainDirectory::measure() {
    std::int64_t all = 0;
    bool complete = true;
    complete &= forEachDay(*disk_, {}, "", "", [&](const RecordDay& day) {
        std::vector<quenor::FolderEntry> entries;
        complete &= disk_->list(day.folder(), entries);
        for (const auto& entry : entries) {
            if (entry.isFolder || !parseRecordFileName(entry.name, day.source)) continue;
            // To ask for each file takes minutes where the server is far away.
            quenor::FileState state;
            if (entry.length >= 0) {
                all += entry.length;
            } else if (disk_->presenceOf(day.file(entry.name), state) == Disk::Presence::Yes) {
                all += state.length;
            }
        }
        return !stopped_;
    });
    if (complete) recorded_ = all;
    return complete;
}

int PlainDirectory::createFile(const RecordRequest& request, RecordPlace& place) {
    if (!isPrepared_) return Result::RecordNotReady;
    const std::string folder = sourceFolderName(request.source);
    if (folder.empty()) return Result::InvalidDevice;
    place = RecordPlace();
    place.disk = disk_;
    place.day = {disk_->root(), folder, dayName(request.time)};
    place.head.beginTime = request.time;
    place.sizeLimit = settings().fileSize;
    place.hasIndex = false;
    return nameFile(place, recordFileName(folder, request.time)) ? 0 : Result::RecordNameFailed;
}

void PlainDirectory::listUnlocked(const RecordDay& day, std::vector<OldRecord>& records) {
    listFiles(*disk_, day, records);
}

bool PlainDirectory::erase(const OldRecord& record) {
    const std::string path = record.day.file(record.name);
    quenor::FileState state;
    const Disk::Presence presence = disk_->presenceOf(path, state);
    if (presence != Disk::Presence::Yes) return presence == Disk::Presence::No;
    if (!disk_->remove(path)) return false;
    recorded_ -= state.length;
    return true;
}

void PlainDirectory::removeEmptyDays() {
    const std::string yesterday = dayName(quenor::Clock::localWall() / Second - SecondsPerDay);
    forEachDay(*disk_, {}, "", yesterday, [&](const RecordDay& day) {
        // Only what holds nothing can be removed so, whatever a listing says.
        disk_->removeEmptyFolder(day.folder());
        disk_->removeEmptyFolder(RecordDay::recordFolder(day.root) + "/" + day.source);
        return !stopped_;
    });
}

}  // namespace vexcore
