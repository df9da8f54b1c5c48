#include "vexcore/RecordRetriever.h"

#include <algorithm>
#include <atomic>
#include <functional>

#include "base/text/Strings.h"
#include "base/thread/Singlton.h"
#include "base/time/DateTime.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/archive/EndingRecording.h"
#include "vexcore/archive/RecordConversion.h"
#include "vexcore/archive/RecordPool.h"
#include "vexcore/disks/DiskMaker.h"
#include "vexcore/disks/DiskWorkers.h"
#include "vexcore/disks/StorageLog.h"
#include "vexcore/domain/TimeForms.h"
#include "vexcore/playback/RecordKeeping.h"
#include "vexcore/playback/RecordPlayback.h"
#include "vexcore/playback/RecordRuns.h"
#include "vexcore/playback/RecordSearch.h"

namespace vexcore {
namespace {

constexpr int NoFileOpen = -712;

/// The directories that an application has named, each watched by a thread of its own. Its threads and global variables
/// may search until the very end.
class Directories {
public:
    static Directories& getInstance() { return quenor::lastingInstance<Directories>(); }
    void endWork() {
        goesOn_ = false;
        watchers_.end();
    }

    struct Place {
        DirectorySettings settings;
        RecordDirInfo info;
        std::shared_ptr<Disk> disk;  // null when nothing can be recorded there
        std::shared_ptr<DiskWorkers::Worker> watcher;
    };

    void set(const std::vector<RecordDirInfo>& infos) {
        std::vector<Place> fresh;
        for (const RecordDirInfo& info : infos) {
            Place place;
            place.info = info;
            if (toSettings(info, place.settings)) place.disk = findDisk(place.settings.kind, place.settings.diskName);
            if (place.disk != nullptr) {
                place.watcher = watchers_.start("diskConnectThread", [disk = place.disk] { disk->check(); });
            }
            fresh.push_back(std::move(place));
        }
        {
            const std::lock_guard guard(mutex_);
            places_.swap(fresh);
            if (reader_ == nullptr)
                reader_ = watchers_.start("RecordSegmentInfoManagerThread", [this] { readAhead(); });
        }
        for (Place& place : fresh) {
            place.disk = nullptr;  // a share is left by its watcher, when nobody else uses it
            if (place.watcher != nullptr) watchers_.retire(place.watcher);
        }
    }

    std::vector<Place> all() const {
        const std::lock_guard guard(mutex_);
        return places_;
    }

    /// Those for backups come first: whoever asked them last would miss what comes home from there meanwhile.
    Disks disks(const std::function<bool(const Place&)>& isWanted) const {
        Disks found;
        std::vector<Place> places = all();
        std::stable_partition(places.begin(), places.end(),
                              [](const Place& place) { return place.settings.isForBackups(); });
        for (const Place& place : places) {
            if (place.disk != nullptr && isWanted(place)) found.push_back(place.disk);
        }
        return found;
    }

private:
    void readAhead() {
        const Disks indexed = disks([](const Place& place) { return place.disk->hasIndexes(); });
        recent_.readNext(indexed, [this] { return goesOn_.load(); });
    }

    mutable std::mutex mutex_;
    std::vector<Place> places_;
    std::atomic<bool> goesOn_{true};  // until the program ends
    RecentRuns recent_;
    std::shared_ptr<DiskWorkers::Worker> reader_;
    DiskWorkers watchers_;
};

using Place = Directories::Place;
Disks all() {
    return Directories::getInstance().disks([](const Place&) { return true; });
}
Disks indexed() {
    return Directories::getInstance().disks([](const Place& place) { return place.disk->hasIndexes(); });
}
Disks plain() {
    return Directories::getInstance().disks([](const Place& place) { return !place.disk->hasIndexes(); });
}
/// Where recordings can be deleted by their time: on disks that are neither for backups nor only searched.
Disks changeable() {
    return Directories::getInstance().disks([](const Place& place) { return place.settings.attribute == 1; });
}

RecordQuery queryOf(const RecordQueryCondition& condition) {
    RecordQuery query;
    query.cameras = camerasOf({condition.getDeviceId(), condition.getDeviceIP(), condition.getCameraId()});
    query.time = timeOf(condition.getRecordBeginTime(), condition.getRecordEndTime());
    query.precision = condition.getRecordQueryTimePrecision();
    query.interval = condition.getRecordSegmentInterval();
    query.onlyAlarms = condition.getAlarmFlag();
    query.onlyLocked = condition.getLockFlag();
    for (const AlarmExType& alarm : condition.getAlarmExTypeList()) {
        query.alarms.emplace_back(alarm.getMajorType(), alarm.getMinorType());
    }
    return query;
}

TimeStruct calendarOf(std::int64_t time) {
    auto seconds = static_cast<std::uint32_t>(time);
    TimeStruct calendar;
    syncTimeWithTimeStruct(seconds, calendar);
    return calendar;
}

std::string nameOf(const RecordInfo& camera) {
    return std::string(camera.getDeviceId()) + "_" + std::to_string(camera.getCameraId());
}

/// Hands the result on. That nothing was recorded is an answer.
int logFailure(const std::string& call, int result) {
    if (result != 0 && result != Result::RecordNoData)
        QueryLog.write("", call + " failed nRet:" + std::to_string(result));
    return result;
}

/// Tells what an application did to recordings, since nothing else knows later.
int logChange(const char* change, const RecordInfo& record, int result) {
    const std::uint32_t end = record.getRecordEndTime();
    CleanSpaceLog.write(nameOf(record), std::string("an application ") + change + " " +
                                            quenor::secondsToString(record.getRecordBeginTime()) + " to " +
                                            (end == 0 ? "the end" : quenor::secondsToString(end)) +
                                            " nRet:" + std::to_string(result));
    return result;
}

int search(const Disks& disks, const RecordQuery& query, std::vector<RecordQueryResult>& results) {
    std::vector<RecordFindings> found;
    const int result = logFailure("query", searchRecords(disks, query, found));
    for (const RecordFindings& findings : found) {
        const RecordSource& source = findings.source;
        RecordQueryResult next(source.deviceId.c_str(), source.deviceIp.c_str(), source.camera);
        std::vector<RecordTimeSegment> segments;
        for (const RecordSegment& segment : findings.segments) {
            segments.emplace_back(static_cast<std::uint32_t>(segment.begin), static_cast<std::uint32_t>(segment.end),
                                  segment.isLocked, static_cast<std::uint64_t>(segment.size), segment.isAlarm);
            segments.back().setVideoEncoderType(segment.encoderType);
            segments.back().setStructRecordBeginTime(calendarOf(segment.begin));
            segments.back().setStructRecordEndTime(calendarOf(segment.end));
        }
        next.setRecordTimeSegment(segments);
        results.push_back(next);
    }
    return result;
}

RecordFileEx fileOf(const RecordFileName& name, const std::string& text, const RecordDirInfo& directory) {
    RecordFileEx file;
    file.setDeviceId(name.source.deviceId.c_str());
    file.setDeviceIP(name.source.deviceIp.c_str());
    file.setCameraId(name.source.camera);
    file.setRecordFileBeginTime(static_cast<std::uint32_t>(name.beginTime));
    file.setStructRecordFileBeginTime(calendarOf(name.beginTime));
    file.setRecordFileName(text.c_str());
    file.setRecordDirInfo(directory);
    return file;
}

/// How many recordings a disk holds. Where none is prepared, as on a copy of another disk, they are counted.
int countRecordings(const Place& place) {
    std::vector<quenor::FolderEntry> prepared;
    place.disk->list(RecordDay::recordFolder(place.disk->root()) + "/empty", prepared);
    if (prepared.empty()) return countFiles(*place.disk).value_or(0);
    RecordPool pool(place.disk, place.settings.fileSize, "");
    return pool.load() ? std::max(pool.madeCount() - pool.freeCount() - 1, 0) : 0;
}

}  // namespace

struct RecordRetriever::State {
    RecordPlayback playback;
    bool isDiskGone = false;  // from the list, while it was played
    std::shared_ptr<Disk> disk;
    std::unique_ptr<DiskFile> file;  // one that was opened by its name
    std::int64_t offset = 0;
    bool byName = false;
};

RecordRetriever::RecordRetriever() : state_(std::make_unique<State>()) {}
RecordRetriever::~RecordRetriever() = default;

int RecordRetriever::open(const RecordInfo& info, bool) {
    close();
    state_->byName = false;
    const int result = state_->playback.open(all(), cameraOf(sourceOf(info)), timeOf(info));
    if (result != 0) QueryLog.write("", "open " + nameOf(info) + " failed nRet:" + std::to_string(result));
    return result;
}

int RecordRetriever::open(const char* fileName) {
    close();
    state_->byName = true;
    const Disks disks = plain();
    if (disks.empty()) return Result::RecordNoRoot;
    const auto name = parseRecordFileName(fileName == nullptr ? "" : fileName);
    if (!name) return Result::RecordInvalidFileName;
    for (const auto& disk : disks) {
        const RecordDay day{disk->root(), sourceFolderName(name->source), dayName(name->beginTime)};
        state_->disk = disk;
        state_->file = disk->open(day.file(fileName), FileUse::Play);
        if (state_->file != nullptr) return 0;
    }
    const bool isSure = std::all_of(disks.begin(), disks.end(), [](const auto& disk) { return disk->isReadable(); });
    return isSure ? Result::NoSuchFile : Result::RecordOpenFailed;
}

int RecordRetriever::read(char* buffer, int length) {
    if (!state_->byName) {
        const std::string root = state_->playback.root();
        const Disks disks = all();
        const bool isKnown =
            std::any_of(disks.begin(), disks.end(), [&](const auto& disk) { return disk->root() == root; });
        if (!root.empty() && !isKnown) {  // somebody may want to take it out
            state_->playback.close();
            state_->isDiskGone = true;
        }
        const int count = state_->isDiskGone ? Result::RecordDirectoriesChanged : state_->playback.read(buffer, length);
        if (count < 0 && count != Result::NotReady) QueryLog.write("", "read failed nRet:" + std::to_string(count));
        return count;
    }
    if (state_->file == nullptr) return NoFileOpen;
    if (buffer == nullptr || length <= 0) return 0;
    const std::int64_t count = state_->file->read(buffer, static_cast<std::size_t>(length), state_->offset);
    state_->offset += std::max<std::int64_t>(count, 0);
    return static_cast<int>(count);
}

int RecordRetriever::locateTime(unsigned long time) {
    return state_->byName ? 0 : state_->playback.locateTime(static_cast<std::int64_t>(time));
}
int RecordRetriever::locateNextIFrame() { return state_->byName ? 0 : state_->playback.locateNextKey(); }
int RecordRetriever::locatePreIFrame(unsigned long time) {
    return state_->byName ? 0 : state_->playback.locatePreviousKey(static_cast<std::int64_t>(time));
}
int RecordRetriever::locatePreIFrame() { return state_->byName ? 0 : state_->playback.locatePreviousKey(); }

bool RecordRetriever::close() {
    state_->playback.close();
    state_->isDiskGone = false;
    state_->file = nullptr;
    state_->offset = 0;
    return true;
}

int RecordRetriever::getFileLength() {
    if (!state_->byName) return -1;
    return state_->file == nullptr ? NoFileOpen : static_cast<int>(state_->file->length());
}

void RecordRetriever::setRecordDirList(const std::vector<RecordDirInfo>& directories) {
    if (!directories.empty()) Directories::getInstance().set(directories);
}

int RecordRetriever::query(const RecordQueryCondition& condition, std::vector<RecordQueryResult>& results) {
    return search(all(), queryOf(condition), results);
}

int RecordRetriever::queryEx(const RecordQueryCondition& condition, std::vector<RecordQueryResult>& results) {
    RecordQuery query = queryOf(condition);
    query.precision = std::min<std::int64_t>(query.precision, quenor::SecondsPerHour);
    return search(all(), query, results);
}

int RecordRetriever::queryWithoutIndex(const RecordQueryCondition& condition, std::vector<RecordQueryResult>& results) {
    results.clear();
    return search(plain(), queryOf(condition), results);
}

int RecordRetriever::queryWithoutIndex(const RecordQueryCondition& condition, std::vector<RecordFileEx>& files) {
    const RecordQuery query = queryOf(condition);
    const std::size_t known = files.size();
    int result = Result::RecordNoRoot;
    for (const Place& place : Directories::getInstance().all()) {
        if (place.disk == nullptr || place.disk->hasIndexes()) continue;
        if (result != 0) result = place.disk->isReadable() ? 0 : Result::RecordDiskUnknown;
        const auto addDay = [&](const RecordDay& day) {
            std::vector<quenor::FolderEntry> found;
            place.disk->list(day.folder(), found);
            for (const auto& entry : found) {
                const auto name = parseRecordFileName(entry.name, day.source);
                if (name && query.time.holds(name->beginTime, name->beginTime))
                    files.push_back(fileOf(*name, entry.name, place.info));
            }
            return true;
        };
        if (place.disk->isReadable())
            forEachDay(*place.disk, query.cameras, dayName(query.time.begin), query.time.lastDay(), addDay);
    }
    if (result == 0 && files.size() == known)
        result = findObstacle(plain(), query.cameras, dayName(query.time.begin), query.time.lastDay());
    return logFailure("queryWithoutIndex", result);
}

int RecordRetriever::queryRecordDays(const RecordInfo& record, std::set<std::string>& days) {
    days.clear();
    return logFailure("queryRecordDays", searchDays(all(), camerasOf(sourceOf(record)), timeOf(record), days));
}

int RecordRetriever::queryRecordDays(const std::vector<RecordInfo>& records, std::set<std::string>& days) {
    days.clear();
    const auto isNobody = [](const RecordInfo& record) {
        return *record.getDeviceId() == '\0' || record.getCameraId() == 0;
    };
    if (records.empty() || std::any_of(records.begin(), records.end(), isNobody)) return Result::InvalidDevice;
    int result = 0;
    for (const RecordInfo& record : records) {
        const int next = searchDays(all(), cameraOf(sourceOf(record)), timeOf(records[0]), days);
        if (result == 0) result = next;
    }
    return days.empty() ? result : 0;
}

int RecordRetriever::getCameraList(const std::string& date, std::vector<CameraInfo>& cameras) {
    cameras.clear();
    std::vector<RecordSource> found;
    const bool isDate = date.size() == 8 && quenor::isDigits(date);
    const std::string day = isDate ? date.substr(0, 4) + "-" + date.substr(4, 2) + "-" + date.substr(6) : "";
    const int result = searchCameras(all(), day, found);
    for (const RecordSource& source : found) cameras.emplace_back(source.deviceId.c_str(), source.camera);
    return result;
}

int RecordRetriever::getRecordSummaryInfo(RecordSummaryInfo& summary) {
    std::int64_t first = 0, last = 0;
    const RecordSource source{summary.getDeviceId(), summary.getDeviceIP(), summary.getCameraId()};
    const int result = searchLimits(all(), cameraOf(source), first, last);
    if (result != 0) return result;
    summary.setRecordBeginTime(static_cast<std::uint32_t>(first));
    summary.setRecordEndTime(static_cast<std::uint32_t>(last));
    summary.setRecordBeginTimeStruct(calendarOf(first));
    summary.setRecordEndTimeStruct(calendarOf(last));
    return 0;
}

int RecordRetriever::getLastRecordTime(const RecordInfo& record, int* time) {
    std::int64_t first = 0, last = 0;
    const RecordSource source{record.getDeviceId(), "", record.getCameraId()};
    if (time == nullptr || searchLimits(all(), cameraOf(source), first, last) != 0) return -1;
    *time = static_cast<int>(last);
    return 0;
}

int RecordRetriever::getHistoryDeviceList(std::vector<RecordInfo>& devices) {
    std::vector<std::pair<RecordSource, std::int64_t>> cameras;
    const int result = searchHistory(all(), cameras);
    for (const auto& [source, time] : cameras) {
        devices.emplace_back(source.deviceId.c_str(), source.deviceIp.c_str(), source.camera);
        devices.back().setRecordBeginTime(static_cast<std::uint32_t>(time));
    }
    return result;
}

void RecordRetriever::getRecordDirSpaceInfoList(std::vector<RecordDirSpaceInfo>& spaces) {
    spaces.clear();
    for (const Directories::Place& place : Directories::getInstance().all()) {
        RecordDirSpaceInfo next;
        next.setRecordDirInfo(place.info);
        quenor::DiskSpace space;
        if (place.disk != nullptr && place.disk->space(space)) {
            next.setTotalSpace(space.total);
            next.setFreeSpace(space.free);
            if (place.disk->hasIndexes()) next.setRecordFileSize(countRecordings(place) * place.settings.fileSize);
        }
        spaces.push_back(next);
    }
}

int RecordRetriever::lockRecord(const RecordInfo& record) {
    EndingRecording::await(camerasOf(sourceOf(record)));
    return logChange("locks", record, setRecordsLocked(all(), camerasOf(sourceOf(record)), timeOf(record), true));
}

int RecordRetriever::unlockRecord(const RecordInfo& record) {
    EndingRecording::await(camerasOf(sourceOf(record)));
    return logChange("unlocks", record,
                     setRecordsLocked(indexed(), camerasOf(sourceOf(record)), timeOf(record), false));
}

bool RecordRetriever::deleteRecord(const RecordInfo& record) {
    return logChange("deletes", record, deleteRecords(changeable(), camerasOf(sourceOf(record)), timeOf(record))) == 0;
}

int RecordRetriever::clearDeviceRecord(const std::string& deviceId) {
    return logFailure("DeviceId(" + deviceId + ")clearDeviceRecord", clearDevice(all(), deviceId));
}

}  // namespace vexcore
