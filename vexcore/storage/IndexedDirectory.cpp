#include "vexcore/storage/IndexedDirectory.h"

#include <algorithm>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/storage/DayWalk.h"
#include "vexcore/storage/RecordCodes.h"
#include "vexcore/storage/RecordRepair.h"
#include "vexcore/storage/StorageParams.h"

namespace vexcore {
namespace {

using quenor::Second;
using quenor::SecondsPerDay;

constexpr int FilesPerTurn = 64;  // so that recording begins long before a large disk is prepared

}  // namespace

IndexedDirectory::IndexedDirectory(const DirectorySettings& settings, std::shared_ptr<Disk> disk)
    : RecordDirectory(settings, disk),
      fileSize_(settings.fileSize),
      fileLimit_(settings.fileSize / 100 * StorageParams::instance().fileUsePercent),
      pool_(std::move(disk), settings.fileSize, "NVR") {}

bool IndexedDirectory::maintain() {
    // Also after a failure that is over already, what was being recorded lacks its end.
    const bool hasFailed = disk_->state() == Disk::Failed;
    const Disk::State state = disk_->check();
    if (hasFailed || state != Disk::Usable) isPrepared_ = false;
    if (state == Disk::Usable && !isPrepared_) isPrepared_ = prepare();
    if (!isPrepared_) return false;
    makeFiles();
    if (!hasRoom()) pool_.load();  // applications delete recordings too
    const std::int64_t now = quenor::Clock::steady();
    const auto isDue = [&](std::int64_t& next, std::int64_t interval) {
        if (now < next || stopped_) return false;
        next = now + interval;
        return true;
    };
    if (isDue(nextClearing_, quenor::MicrosecondsPerHour)) emptyClearedFolders();
    if (isDue(nextTidying_, quenor::MicrosecondsPerDay)) tidyDays();
    return true;
}

bool IndexedDirectory::prepare() {
    if (fileSize_ <= 0 || disk_->root().empty()) return false;
    if (!disk_->makeFolder(RecordDay::recordFolder(disk_->root())) || !pool_.load() || !planFiles()) return false;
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

/// How many files the directory will have: they take 95 % of what it may use.
bool IndexedDirectory::planFiles() {
    quenor::DiskSpace space;
    if (!disk_->space(space)) return false;
    const std::int64_t usable = settings().usableSpace;
    const std::int64_t held = pool_.madeCount() * fileSize_;
    const std::int64_t all = std::min(space.free + held, space.total);
    const bool fits = usable != 0 && usable - held < space.free;
    wantedFiles_ = static_cast<int>((fits ? usable : all) / 100 * 95 / fileSize_);
    return true;
}

void IndexedDirectory::makeFiles() {
    for (int i = 0; i < FilesPerTurn && pool_.madeCount() < wantedFiles_ && !stopped_; ++i) {
        if (!pool_.make()) wantedFiles_ = pool_.madeCount();  // somebody else has filled the disk
    }
}

bool IndexedDirectory::repair(const RecordDay& day) {
    return repairDay(disk_, day, [&](const std::string& name) { pool_.give(day.file(name)); });
}

std::optional<IndexEntry> IndexedDirectory::lastEntry(const RecordRequest& request, const RecordDay& day) {
    const auto entries = DayIndex::of(disk_, day)->read();
    if (entries == nullptr || entries->empty()) return std::nullopt;
    const IndexEntry& last = entries->back();
    const IndexHead& head = last.head;
    const bool fits = head.version == 3 && head.encoderType == request.encoderType && head.width == request.width &&
                      head.height == request.height && !last.isBroken && last.dataSize() < fileLimit_ &&
                      last.endTime() - 1 <= request.time;
    // Somebody may still be closing it.
    if (!fits || disk_->open(day.file(head.fileName), FileUse::Alone) == nullptr) return std::nullopt;
    return last;
}

int IndexedDirectory::createFile(const RecordRequest& request, RecordPlace& place) {
    if (!isPrepared_) return RecordNoDirectory;
    const std::string folder = sourceFolderName(request.source);
    if (folder.empty()) return RecordInvalidDevice;
    const std::lock_guard guard(dayMutex_);
    place = {disk_, {disk_->root(), folder, dayName(request.time)}, {}, fileLimit_, true, {}};
    if (request.isCopy) place.index = IndexKind::Backup;
    const auto index = DayIndex::of(disk_, place.day, place.index);
    const auto prepareDay = [&] { return disk_->makeFolder(place.day.folder()) && index->create(); };
    const auto isFull = [&] {
        quenor::DiskSpace space;
        return disk_->space(space) && space.free < 1 << 20;
    };
    // Where others have filled the disk, files that wait make room for the index.
    while (!prepareDay()) {
        if (!isFull() || !pool_.drop()) return RecordIoError;
    }
    if (request.mayContinue) {
        place.entry = lastEntry(request, place.day);
        if (place.entry) {
            place.head = place.entry->head;
            place.claim = disk_->open(place.path(), FileUse::Play);
            return 0;
        }
    }
    place.head = {
        "", request.time, request.timeZone, request.daylightSaving, request.width, request.height, request.encoderType,
        3};
    const bool taken = pool_.take([&](int number) {
        place.head.fileName = recordFileName(folder, request.time, number);
        return place.path();
    });
    if (taken) newestDay_ = std::max<std::int64_t>(newestDay_, *parseDayName(place.day.day));
    return taken ? 0 : RecordNoFreeFile;
}

std::int64_t IndexedDirectory::lastEnd(const RecordRequest& request) {
    const RecordDay day{disk_->root(), sourceFolderName(request.source), dayName(request.time)};
    const auto entries = DayIndex::of(disk_, day)->read();
    return entries == nullptr || entries->empty() ? 0 : entries->back().endTime();
}

void IndexedDirectory::takeBack(const RecordPlace& place) {
    if (!place.entry) pool_.give(place.path());
}

void IndexedDirectory::collectEarliest(const std::vector<SourcePolicy>& policies) {
    const std::size_t most = 10 * policies.size();
    std::vector<RecordDay> days;
    for (const SourcePolicy& policy : policies) {
        forEachDay(*disk_, CameraChoice::wherever(policy.source), "", "", [&](const RecordDay& day) {
            days.push_back(day);
            return true;
        });
    }
    std::stable_sort(days.begin(), days.end(), [](const auto& a, const auto& b) { return a.day < b.day; });
    std::vector<OldRecord> found;
    std::string lastDay;
    for (const RecordDay& day : days) {
        if (day.day != lastDay && found.size() >= most) break;  // a day as a whole, as cameras take turns in it
        lastDay = day.day;
        for (const IndexKind kind : {IndexKind::Main, IndexKind::Repaired, IndexKind::Backup}) {
            const auto index = DayIndex::of(disk_, day, kind);
            const auto entries = index->read();
            if (entries == nullptr && kind == IndexKind::Main) repair(day);  // it counts next time
            if (entries == nullptr) continue;
            for (const IndexEntry& entry : *entries) {
                if (!entry.isLocked()) found.push_back({day, kind, entry.head.fileName, entry.head.beginTime});
            }
        }
    }
    std::stable_sort(found.begin(), found.end(),
                     [](const auto& a, const auto& b) { return a.beginTime < b.beginTime; });
    earliest_.assign(found.begin(), found.end());
}

std::optional<OldRecord> IndexedDirectory::earliest(const std::vector<SourcePolicy>& policies) {
    const std::lock_guard guard(earliestMutex_);
    if (earliest_.empty()) collectEarliest(policies);
    if (earliest_.empty()) return std::nullopt;
    return earliest_.front();
}

bool IndexedDirectory::recycle(const OldRecord& record) {
    {
        const std::lock_guard guard(earliestMutex_);
        if (!earliest_.empty() && earliest_.front() == record) earliest_.pop_front();
    }
    const std::string path = record.day.file(record.name);
    bool isGone = false;
    const bool erased = DayIndex::of(disk_, record.day, record.kind)->erase(record.name, [&](const IndexEntry& entry) {
        isGone = !entry.isLocked() && (pool_.give(path) || disk_->presenceOf(path) == Disk::Presence::No);
        return isGone;
    });
    if (!isGone) return false;
    removeIfEmpty(record.day);
    return erased;
}

void IndexedDirectory::removeIfEmpty(const RecordDay& day) {
    const std::lock_guard guard(dayMutex_);
    std::vector<quenor::FolderEntry> files;
    if (!disk_->list(day.folder(), files)) return;
    if (std::any_of(files.begin(), files.end(), [](const auto& file) { return isRecordFile(file.name); })) return;
    for (const IndexKind kind : {IndexKind::Main, IndexKind::Repaired, IndexKind::Backup}) {
        const auto index = DayIndex::of(disk_, day, kind);
        const auto entries = index->read();
        if (entries == nullptr ? disk_->presenceOf(index->path()) != Disk::Presence::No : !entries->empty()) return;
    }
    for (const auto& file : files) disk_->remove(day.file(file.name));
    disk_->removeEmptyFolder(day.folder());
    disk_->removeEmptyFolder(RecordDay::recordFolder(day.root) + "/" + day.source);
}

void IndexedDirectory::deleteOlder(const RecordDay& day, std::int64_t time) {
    for (const IndexKind kind : {IndexKind::Main, IndexKind::Repaired, IndexKind::Backup}) {
        const auto entries = DayIndex::of(disk_, day, kind)->read();
        if (entries == nullptr) continue;
        for (const IndexEntry& entry : *entries) {
            if (entry.endTime() < time) recycle({day, kind, entry.head.fileName, entry.head.beginTime});
        }
    }
}

int IndexedDirectory::deleteDay(const std::vector<SourcePolicy>& policies, const std::string& day, std::int64_t before,
                                int most) {
    int deleted = 0;
    forEachDay(*disk_, {}, day, day, [&](const RecordDay& place) {
        const auto source = parseSourceFolder(place.source);
        const bool keeps = std::any_of(policies.begin(), policies.end(), [&](const SourcePolicy& policy) {
            return !policy.isCycle && policy.source.isSameCamera(*source);
        });
        const auto entries = keeps ? nullptr : DayIndex::of(disk_, place)->read();
        if (entries == nullptr) return true;
        for (const IndexEntry& entry : *entries) {
            if (entry.head.beginTime >= before || (most > 0 && deleted >= most)) continue;
            deleted += recycle({place, IndexKind::Main, entry.head.fileName, entry.head.beginTime}) ? 1 : 0;
        }
        return true;
    });
    return deleted;
}

/// An application has cleared these cameras: their folders got another name at once, their files come back now.
void IndexedDirectory::emptyClearedFolders() {
    const std::string records = RecordDay::recordFolder(disk_->root());
    std::vector<quenor::FolderEntry> folders;
    disk_->list(records, folders);
    for (const auto& folder : folders) {
        if (!folder.isFolder || !parseClearedFolder(folder.name)) continue;
        std::vector<std::string> days;
        listDays(*disk_, folder.name, "", "", days);
        for (const std::string& name : days) {
            const RecordDay day{disk_->root(), folder.name, name};
            std::vector<quenor::FolderEntry> files;
            disk_->list(day.folder(), files);
            for (const auto& file : files) {
                isRecordFile(file.name) ? pool_.give(day.file(file.name)) : disk_->remove(day.file(file.name));
            }
            disk_->removeEmptyFolder(day.folder());
        }
        disk_->removeEmptyFolder(records + "/" + folder.name);
    }
}

/// Days whose index is missing or damaged get one; days that hold nothing any more go.
void IndexedDirectory::tidyDays() {
    const std::string yesterday = dayName(quenor::Clock::localWall() / Second - SecondsPerDay);
    forEachDay(*disk_, {}, "", yesterday, [&](const RecordDay& day) {
        if (DayIndex::of(disk_, day)->health() != DayIndex::Health::Good) repair(day);
        removeIfEmpty(day);
        return !stopped_;
    });
}

}  // namespace vexcore
