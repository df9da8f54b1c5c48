#include "vexcore/pictures/SnapshotDirectory.h"

#include <algorithm>

#include "base/log/DebugPrinter.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/disks/DiskMaker.h"
#include "vexcore/disks/RemoteName.h"
#include "vexcore/pictures/SnapshotFiles.h"
#include "vexcore/pictures/SnapshotIndex.h"

namespace vexcore {
namespace {

using quenor::Second;
using quenor::SecondsPerDay;

constexpr std::int64_t BetweenCounts = 60 * Second;
constexpr std::int64_t LeastFiles = 4;
constexpr int MostNames = 100;

}  // namespace

std::shared_ptr<RecordDirectory> makeSnapshotDirectory(const DirectorySettings& settings) {
    const auto disk = settings.kind == DiskKind::Ftp ? nullptr : findDisk(settings.kind, settings.diskName);
    if (disk != nullptr) return std::make_shared<SnapshotDirectory>(settings, disk);
    quenor::DebugPrinter::print(1, "%s can't hold pictures\n", withoutAccount(settings.diskName).c_str());
    return nullptr;
}

SnapshotDirectory::SnapshotDirectory(const DirectorySettings& settings, std::shared_ptr<Disk> disk)
    : RecordDirectory(settings, std::move(disk), SnapshotTop) {}

std::int64_t SnapshotDirectory::mostFiles() const {
    return std::min(std::max(settings().usableSpace / FileSize, LeastFiles), limit_.load());
}

bool SnapshotDirectory::maintain() {
    if (disk_->check() != Disk::Usable) {
        isPrepared_ = false;
        return false;
    }
    const std::int64_t now = quenor::Clock::steady();
    if (now >= nextCount_ || !isPrepared_) {
        nextCount_ = now + BetweenCounts;
        limit_ = INT32_MAX;
        isPrepared_ = disk_->makeFolder(snapshotPool(disk_->root())) && countFiles();
    }
    return isPrepared_;
}

/// False when something can't be listed: then nobody knows how much room there is.
bool SnapshotDirectory::countFiles() {
    const std::lock_guard guard(fileMutex_);
    std::vector<std::string> names;
    bool complete = true;
    const auto count = [&](const RecordDay& day) {
        complete &= listSnapshotFiles(*disk_, day.folder(), names);
        return !stopped_;
    };
    complete &= forEachDay(*disk_, {}, "", "", count, SnapshotTop);
    if (complete) stored_ = static_cast<std::int64_t>(names.size());
    return complete;
}

/// Puts an emptied file there; makes one when none waits.
bool SnapshotDirectory::takeFile(const std::string& path) {
    if (stored_ >= mostFiles()) return false;
    const std::string pool = snapshotPool(disk_->root());
    std::vector<std::string> names;
    if (!listSnapshotFiles(*disk_, pool, names)) return false;
    names.push_back(path.substr(path.rfind('/') + 1));
    for (const std::string& name : names) {
        const std::string waiting = pool + "/" + name;
        if (!disk_->clear(waiting, FileSize) || !disk_->move(waiting, path)) continue;
        ++stored_;
        return true;
    }
    // If the disk is full, that file holds less than it should, and other pictures have to make room.
    if (disk_->remove(pool + "/" + names.back())) limit_ = stored_.load();
    return false;
}

/// Whether the camera's last file can take more pictures.
bool SnapshotDirectory::continues(const RecordRequest& request, RecordPlace& place) {
    const SnapshotIndex index(disk_, place.day);
    std::vector<SnapshotFileEntry> files;
    if (!index.read(files) || files.empty()) return false;
    const SnapshotFileEntry& last = files.back();
    place.head.fileName = last.fileName;
    place.head.beginTime = last.beginTime;
    if (disk_->presenceOf(place.path()) == Disk::Presence::No) {
        index.erase(last.fileName);
        return false;
    }
    const bool isFree = request.mayContinue && last.canGrow && last.lastTime() / 1000 <= request.time &&
                        disk_->open(place.path(), FileUse::Alone) != nullptr;
    if (isFree) place.claim = disk_->open(place.path(), FileUse::Record);
    return place.claim != nullptr;
}

int SnapshotDirectory::createFile(const RecordRequest& request, RecordPlace& place) {
    if (!isPrepared_) return Result::RecordNotReady;
    const std::string folder = sourceFolderName(request.source);
    if (folder.empty()) return Result::InvalidDevice;
    const std::lock_guard guard(fileMutex_);
    place = {disk_, {disk_->root(), folder, dayName(request.time), SnapshotTop}, {}, FileSize, true, {}};
    if (!disk_->makeFolder(place.day.folder())) return Result::RecordIndexCreateFailed;
    if (continues(request, place)) return 0;
    place.head.beginTime = request.time;
    Disk::Presence presence = Disk::Presence::Yes;
    for (int i = 0; i < MostNames && presence == Disk::Presence::Yes; ++i) {
        place.head.fileName = snapshotFileName(folder, request.time, i);
        presence = disk_->presenceOf(place.path());
    }
    if (presence != Disk::Presence::No) return Result::RecordNameFailed;
    // The index first: a file that it doesn't know would never be found.
    const SnapshotIndex index(disk_, place.day);
    if (!index.erase(place.head.fileName) || !index.addFile(place.head.fileName, request.time)) {
        return Result::RecordIndexCreateFailed;
    }
    if (takeFile(place.path())) return 0;
    index.erase(place.head.fileName);
    return Result::RecordNoFreeFile;
}

bool SnapshotDirectory::listUnlocked(const RecordDay& day, std::vector<OldRecord>& records) {
    std::vector<SnapshotFileEntry> files;
    std::vector<std::string> names;
    if (!listSnapshotFiles(*disk_, day.folder(), names)) return false;
    const bool isIndexed = SnapshotIndex(disk_, day).read(files);
    for (const SnapshotFileEntry& file : files) {
        std::erase(names, file.fileName);
        records.push_back({day, IndexKind::Main, file.fileName, file.beginTime, file.lastTime() / 1000});
    }
    // Files whose index was lost make room, too. When it only can't be read now, nobody knows how old they are.
    for (const std::string& name : names) {
        const auto begin = snapshotFileTime(name, day.source);
        if (begin)
            records.push_back({day, IndexKind::Main, name, *begin, isIndexed ? *begin + SecondsPerDay : INT64_MAX});
    }
    return isIndexed;
}

bool SnapshotDirectory::erase(const OldRecord& record) {
    const std::lock_guard guard(fileMutex_);
    if (!recycleSnapshots(disk_, record.day, record.name)) return false;
    --stored_;
    return true;
}

}  // namespace vexcore
