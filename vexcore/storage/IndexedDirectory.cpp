#include "vexcore/storage/IndexedDirectory.h"

#include <algorithm>
#include <functional>
#include <set>
#include <utility>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/archive/RecordRepair.h"
#include "vexcore/archive/StorageParams.h"
#include "vexcore/disks/StorageLog.h"

namespace vexcore {
namespace {

using quenor::Second;
using quenor::SecondsPerDay;

constexpr int CamerasPerTurn = 4;  // to tidy; more where that takes less than a second

}  // namespace

IndexedDirectory::IndexedDirectory(const DirectorySettings& settings, std::shared_ptr<Disk> disk)
    : RecordDirectory(settings, disk),
      fileSize_(settings.fileSize),
      pool_(disk, settings.fileSize, "NVR"),
      indexes_(disk, settings.kind) {}

bool IndexedDirectory::maintain() {
    // Also after a failure that is over already, what was being recorded lacks its end.
    const int failures = disk_->countFailures();
    const Disk::State state = disk_->check();
    if (std::exchange(failures_, failures) != failures || state != Disk::Usable) isPrepared_ = false;
    if (state == Disk::Usable && !isPrepared_) isPrepared_ = prepare();
    if (!isPrepared_) return false;
    keepToPlan();
    if (!hasRoom()) loadPool();  // applications delete recordings too
    // Also at the start, but not before cameras can record: a full disk is a common one.
    if (!hasRoom() && countFiles(quenor::MicrosecondsPerHour)) planFiles();
    const std::int64_t now = quenor::Clock::steady();
    const auto isDue = [&](std::int64_t& next, std::int64_t interval) {
        if (now < next || stopped_) return false;
        next = now + interval;
        return true;
    };
    if ((!hasRoom() || isDue(nextClearing_, quenor::MicrosecondsPerHour)) && !emptyClearedFolders()) nextClearing_ = 0;
    // When all files for recordings are there, each turn makes a few indexes, until these are enough.
    if (!pool_.isMissingFiles() && now >= nextIndexes_ && indexes_.preCreate(pool_.madeCount()) <= 0)
        nextIndexes_ = now + quenor::MicrosecondsPerHour;
    return true;
}

bool IndexedDirectory::prepare() {
    if (fileSize_ <= 0 || disk_->root().empty()) return false;
    if (!disk_->makeFolder(RecordDay::recordFolder(disk_->root()))) return false;
    if (settings().kind == DiskKind::Card) pool_.removeOthers();  // a card has no room for two recorders
    if (!loadPool() || !pool_.isWritable()) return false;
    if (!planFiles()) return false;
    // What was recorded last may lack its end. Older days were completed when the next file began.
    std::vector<std::string> folders;
    if (!listSources(*disk_, {}, folders)) return false;
    for (const std::string& folder : folders) {
        std::vector<std::string> days;
        if (listDays(*disk_, folder, "", "", days) && !days.empty()) {
            repair({disk_->root(), folder, days.back()});
            newestDay_ = std::max<std::int64_t>(newestDay_, *parseDayName(days.back()));
        }
        if (stopped_) return false;
    }
    return true;
}

bool IndexedDirectory::repair(const RecordDay& day) {
    return repairDay(disk_, day, [&](const std::string& name) { pool_.give(day.file(name)); });
}

/// Whether the camera's last file takes what comes next. Then nobody else can go on with it.
bool IndexedDirectory::goOn(const RecordRequest& request, RecordPlace& place) {
    const std::int64_t newest =
        lastTimeOf(place.day, IndexKind::Backup, request.time);  // what came home from a backup disk may be newer
    // Who recorded it last may just be writing down its end, and then closes it.
    DayIndex::of(disk_, place.day)->useLast([&](const IndexEntry& last) {
        // By the same clock: when it has gone back, others may have recorded in between.
        const bool fits = last.head.version == 3 && last.head.stream == request.stream && !last.isBroken &&
                          last.head.daylightSaving == request.daylightSaving &&
                          last.dataSize() < StorageParams::instance().limitOf(fileSize_) &&
                          last.endTime() - 1 <= request.time && last.lastTime() > newest &&
                          last.lastTime() >= request.lastTime;
        const std::string path = place.day.file(last.head.fileName);
        if (!fits || disk_->open(path, FileUse::Alone) == nullptr) return;
        place.claim = disk_->open(path, FileUse::Record);
        // A bad sector that isn't written as a whole has to be read for that.
        std::uint8_t next = 0;
        if (place.claim != nullptr && place.claim->read(&next, 1, last.dataSize()) < 0) place.claim = nullptr;
        if (place.claim == nullptr) return;
        place.head = last.head;
        place.entry = last;
    });
    return place.entry.has_value();
}

int IndexedDirectory::createFile(const RecordRequest& request, RecordPlace& place) {
    const std::lock_guard guard(fileMutex_);
    return addFile(request, place);
}

int IndexedDirectory::replace(const OldRecord& record, const RecordRequest& request, RecordPlace& place) {
    int result = Result::RecordNoFreeFile;
    {
        const std::lock_guard guard(fileMutex_);
        if (!makesRoom(record) || !settle(record, removeFile(record, false), roomFor(request))) {
            room().leave();
            return result;
        }
        tookTooMany_ = tookTooMany_ || pool_.excess() > 0;
        const int refusals = disk_->countRefusals();
        result = addFile(request, place);
        // Its room isn't free all the same: somebody else has taken it, or a snapshot of the disk keeps it.
        if (result != 0 && disk_->countRefusals() != refusals)
            judgeRoom(quenor::Clock::steady(), RoomWatch::Takes::Nothing);
    }
    removeIfEmpty(record.day);
    return result;
}

int IndexedDirectory::addFile(const RecordRequest& request, RecordPlace& place) {
    if (!isPrepared_) return Result::RecordNoDirectory;
    const std::string folder = sourceFolderName(request.source);
    if (folder.empty()) return Result::InvalidDevice;
    const std::int64_t sizeLimit = StorageParams::instance().limitOf(fileSize_);
    place = {disk_, {disk_->root(), folder, dayName(request.time)}, {}, sizeLimit, true, {}};
    if (request.isCopy) place.index = IndexKind::Backup;
    const auto index = DayIndex::of(disk_, place.day, place.index);
    const auto prepareDay = [&] {
        return disk_->makeFolder(place.day.folder()) && (indexes_.createIndexFile(index->path()) || index->create());
    };
    // Where others have filled the disk, files that wait make room for what a recording needs, and then recordings.
    const auto fit = [&](const std::function<bool()>& write) -> int {
        for (int refusals = disk_->countRefusals(); !write(); refusals = disk_->countRefusals()) {
            if (disk_->countRefusals() == refusals) return Result::RecordIoError;
            if (pool_.shrink(1) == 0) return Result::RecordNoFreeFile;
        }
        return 0;
    };
    const int prepared = fit(prepareDay);
    if (prepared != 0) return prepared;
    if (request.mayContinue && goOn(request, place)) return 0;
    if (fit([this] { return rememberPolicies(); }) == Result::RecordNoFreeFile) return Result::RecordNoFreeFile;
    place.head = {"", request.time, request.timeZone, request.daylightSaving, request.stream};
    int taken = 0;
    const auto take = [&] {  // a folder needs room for more names, too
        taken = pool_.take([&](int number) {
            nameFile(place, recordFileName(folder, request.time, number));
            return place.path();
        });
        return taken != Result::RecordIoError;
    };
    const int fitting = fit(take);
    if (fitting != 0 || taken != 0) return fitting != 0 ? fitting : taken;
    const std::int64_t day = *parseDayName(place.day.day);
    if (day < newestDay_ - SecondsPerDay && !request.isCopy) keepToday(place.record());
    newestDay_ = std::max<std::int64_t>(newestDay_, day);
    return 0;
}

/// Of the last one, unless another has begun later, until `time`: before a clock went back, which is there again now.
std::int64_t IndexedDirectory::lastTimeOf(const RecordDay& day, IndexKind kind, std::int64_t time) {
    const auto entries = DayIndex::of(disk_, day, kind)->read();
    if (entries == nullptr || entries->empty()) return 0;
    std::int64_t last = entries->back().lastTime();
    for (const IndexEntry& entry : *entries) {
        if (entry.head.beginTime <= time) last = std::max(last, entry.head.beginTime);
    }
    return last;
}

std::int64_t IndexedDirectory::lastTime(const RecordRequest& request) {
    const RecordDay day{disk_->root(), sourceFolderName(request.source), dayName(request.time)};
    return std::max(lastTimeOf(day, IndexKind::Main, request.time), lastTimeOf(day, IndexKind::Backup, request.time));
}

void IndexedDirectory::takeBack(const RecordPlace& place, bool isRefused) {
    if (!place.entry) pool_.give(place.path());
    if (isRefused) pool_.shrink(1);
}

bool IndexedDirectory::reclaim() {
    if (!hasRoom()) emptyClearedFolders();
    if (!hasRoom()) pool_.load();  // other programs and applications delete recordings, too
    return hasRoom();
}

bool IndexedDirectory::listUnlocked(const RecordDay& day, std::vector<OldRecord>& records) {
    std::vector<quenor::FolderEntry> files;
    bool isSure = disk_->list(day.folder(), files);
    std::set<std::string> names;
    for (const auto& file : files) {
        if (isRecordFile(file.name)) names.insert(file.name);
    }
    for (const IndexKind kind : AllIndexes) {
        const auto index = DayIndex::of(disk_, day, kind);
        const auto entries = index->read(names);
        // What can't be read of an entry may be what was locked. It counts next time.
        const auto isUnsure = [&](const IndexEntry& entry) { return entry.isBroken && kind == IndexKind::Main; };
        const bool isBroken =
            entries == nullptr ? kind == IndexKind::Main : std::any_of(entries->begin(), entries->end(), isUnsure);
        if (isBroken) repair(day);
        isSure &= !isBroken && !index->isGrowing();
        if (entries == nullptr) {
            isSure &= disk_->presenceOf(index->path()) == Disk::Presence::No;
            continue;
        }
        for (const IndexEntry& entry : *entries) {
            const bool isGrowing = index->isGrowing() && &entry == &entries->back();
            if (!entry.isLocked() && !isUnsure(entry) && !isGrowing)
                records.push_back({day, kind, entry.head.fileName, entry.head.beginTime, entry.endTime()});
        }
    }
    return isSure;
}

bool IndexedDirectory::erase(const OldRecord& record) {
    const bool isGone = removeFile(record, true);
    if (isGone) removeIfEmpty(record.day);
    return isGone;
}

bool IndexedDirectory::removeFile(const OldRecord& record, bool mayWait) {
    const std::string path = record.day.file(record.name);
    ended_.closeNow(path);
    bool isGone = false;
    const bool erased = DayIndex::of(disk_, record.day, record.kind)->erase(record.name, [&](const IndexEntry& entry) {
        // Its camera may have gone on in it since it was found.
        const bool hasGrown = record.endTime != 0 && entry.endTime() > record.endTime;
        isGone = !entry.isLocked() && !hasGrown &&
                 (pool_.give(path, mayWait) || disk_->presenceOf(path) == Disk::Presence::No);
        return isGone;
    });
    return isGone && erased;
}

void IndexedDirectory::removeIfEmpty(const RecordDay& day) {
    const std::lock_guard guard(fileMutex_);
    std::vector<quenor::FolderEntry> files;
    if (!disk_->list(day.folder(), files)) return;
    if (std::any_of(files.begin(), files.end(), [](const auto& file) { return isRecordFile(file.name); })) return;
    for (const IndexKind kind : AllIndexes) {
        const auto index = DayIndex::of(disk_, day, kind);
        const auto entries = index->read();
        if (entries == nullptr ? disk_->presenceOf(index->path()) != Disk::Presence::No : !entries->empty()) return;
    }
    for (const auto& file : files) {
        const std::string path = day.file(file.name);
        if (path != day.index() || !indexes_.recycleIndexFile(path)) disk_->remove(path);
    }
    disk_->removeEmptyFolder(day.folder());
    disk_->removeEmptyFolder(day.sourceFolder());
}

int IndexedDirectory::deleteDay(const std::string& day, std::int64_t before, int most) {
    int deleted = 0;
    forEachDay(*disk_, {}, day, day, [&](const RecordDay& place) {
        if (!retention_.makesRoom(*parseSourceFolder(place.source))) return true;
        std::vector<OldRecord> records;
        listUnlocked(place, records);
        for (const OldRecord& record : records) {
            if (record.beginTime >= before || (most > 0 && deleted >= most)) continue;
            deleted += recycle(record, "with its day") ? 1 : 0;
        }
        return true;
    });
    return deleted;
}

/// An application has cleared these cameras: their folders got another name at once, their files come back later.
std::vector<std::string> IndexedDirectory::clearedFolders() {
    std::vector<quenor::FolderEntry> folders;
    std::vector<std::string> cleared;
    disk_->list(RecordDay::recordFolder(disk_->root()), folders);
    for (const auto& folder : folders) {
        if (folder.isFolder && parseClearedFolder(folder.name)) cleared.push_back(folder.name);
    }
    return cleared;
}

/// Cameras may wait for room meanwhile: false when that takes longer, and the rest has to follow.
bool IndexedDirectory::emptyClearedFolders() {
    std::optional<std::int64_t> begin;  // with the first file, as a slow disk takes longer to list them
    for (const std::string& folder : clearedFolders()) {
        std::vector<std::string> days;
        listDays(*disk_, folder, "", "", days);
        for (const std::string& name : days) {
            const RecordDay day{disk_->root(), folder, name};
            std::vector<quenor::FolderEntry> files;
            disk_->list(day.folder(), files);
            for (const auto& file : files) {
                const std::int64_t now = quenor::Clock::steady();
                if (now - begin.value_or(now) > Second) return false;
                begin = begin.value_or(now);
                isRecordFile(file.name) ? pool_.give(day.file(file.name), true) : disk_->remove(day.file(file.name));
            }
            disk_->removeEmptyFolder(day.folder());
        }
        const std::string path = RecordDay::recordFolder(disk_->root()) + "/" + folder;
        if (disk_->removeEmptyFolder(path))
            CleanSpaceLog.write(path, "deleted, as an application has cleared the device");
    }
    return true;
}

/// Days whose index is missing or damaged get one; days that hold nothing any more go. A hard disk with months of
/// hundreds of cameras takes minutes for it, and has to be looked after meanwhile.
void IndexedDirectory::tidy() {
    const std::int64_t begin = quenor::Clock::steady();
    if (untidy_.empty() && begin >= nextTidying_) {
        nextTidying_ = begin + quenor::MicrosecondsPerDay;
        listSources(*disk_, {}, untidy_);
    }
    const std::string yesterday = dayName(quenor::Clock::localWall() / Second - SecondsPerDay);
    const auto goesOn = [&](int cameras) {
        return cameras < CamerasPerTurn || quenor::Clock::steady() - begin < Second;
    };
    for (int i = 0; !untidy_.empty() && goesOn(i); ++i) {
        std::vector<std::string> days;
        listDays(*disk_, untidy_.back(), "", yesterday, days);
        for (const std::string& name : days) {
            if (stopped_) return;
            const RecordDay day{disk_->root(), untidy_.back(), name};
            if (DayIndex::of(disk_, day)->health() != DayIndex::Health::Good) repair(day);
            removeIfEmpty(day);
        }
        untidy_.pop_back();
    }
}

}  // namespace vexcore
