#include "vexcore/archive/RecordPool.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "base/text/Numbers.h"
#include "vexcore/Results.h"
#include "vexcore/archive/RecordNames.h"
#include "vexcore/archive/StorageParams.h"

namespace vexcore {
namespace {

constexpr int LeastPart = 8;     // of a file has to have room, which is more than a camera writes at once
constexpr int MostFailures = 2;  // a disk may fail by chance; at the same file again, that one has a fault

std::string binFolder(const std::string& root) { return RecordDay::recordFolder(root) + "/recycleBin"; }

std::string nameOf(const std::string& path) { return path.substr(path.rfind('/') + 1); }

std::string inBin(const std::string& root, const std::string& path) { return binFolder(root) + "/" + nameOf(path); }

bool moveToBin(Disk& disk, const std::string& path) {
    const int refusals = disk.countRefusals();
    if (disk.makeFolder(binFolder(disk.root())) && disk.move(path, inBin(disk.root(), path))) return true;
    // Others may have filled the disk, so that the bin takes no more names. Without this file it does.
    return disk.countRefusals() != refusals && disk.remove(path);
}

/// The number that a text of digits begins with, -1 without one.
int leadingNumber(const std::string& text) {
    return text.empty() || text[0] < '0' || text[0] > '9' ? -1 : quenor::leadingInt(text);
}

}  // namespace

RecordPool::RecordPool(std::shared_ptr<Disk> disk, std::int64_t fileSize, std::string owner)
    : disk_(std::move(disk)),
      fileSize_(fileSize),
      owner_(std::move(owner)),
      emptyFolder_(RecordDay::recordFolder(disk_->root()) + "/empty"),
      binFolder_(binFolder(disk_->root())) {}

bool RecordPool::discard(Disk& disk, const std::string& path) {
    if (!moveToBin(disk, path)) return false;
    // Only now, or who is killed in between leaves a recording of zeros. With its pictures it could be seen for months.
    quenor::FileState file;
    const std::string waiting = inBin(disk.root(), path);
    if (disk.presenceOf(waiting, file) == Disk::Presence::Yes) disk.clear(waiting, file.length);
    return true;
}

/// Empty files are named "owner_00012", those of deleted recordings "00012-dev1_10.0.0.5_3_20240131235959.ts".
void RecordPool::enter(const std::string& folder, const std::string& name) {
    const std::string path = folder + "/" + name;
    const auto failures = failures_.find(path);
    if (failures != failures_.end() && failures->second >= MostFailures) return;
    if (folder == binFolder_) {
        const auto recording = parseRecordFileName(name);
        const int number = recording ? recording->number : -1;
        if (isRecordFile(name)) bin_.emplace(number, Waiting{path, number});
        return;
    }
    const std::size_t separator = name.rfind('_');
    const int number = separator == std::string::npos ? -1 : leadingNumber(name.substr(separator + 1));
    if (number >= 0) empty_.emplace(number, Waiting{path, name.substr(0, separator) == owner_ ? number : -1});
}

std::string RecordPool::emptyName(int number) const {
    char text[16];
    std::snprintf(text, sizeof text, "_%05d", number);
    return owner_ + text;
}

/// The empty file with the highest number stays: it tells how many were made.
void RecordPool::count() {
    hasMark_ = !empty_.empty();
    if (hasMark_) made_ = empty_.rbegin()->first;
    free_ = static_cast<int>(bin_.size() + empty_.size()) - (hasMark_ ? 1 : 0);
}

bool RecordPool::load() {
    const std::lock_guard guard(mutex_);
    return find();
}

bool RecordPool::isWritable() {
    const std::lock_guard guard(mutex_);
    if (empty_.empty() || disk_->open(empty_.rbegin()->second.path, FileUse::Record) != nullptr) return true;
    return errno == EWOULDBLOCK || errno == ENOENT;  // another program is just making it, or has moved it
}

/// What was known stays when the disk can't tell now.
bool RecordPool::find() {
    std::vector<quenor::FolderEntry> empty, bin;
    if (!disk_->makeFolder(emptyFolder_) || !disk_->list(emptyFolder_, empty)) return false;
    if (!disk_->makeFolder(binFolder_) || !disk_->list(binFolder_, bin)) return false;
    empty_.clear();
    bin_.clear();
    for (const auto& entry : empty) {
        if (!entry.isFolder) enter(emptyFolder_, entry.name);
    }
    for (const auto& entry : bin) {
        if (!entry.isFolder) enter(binFolder_, entry.name);
    }
    count();
    return true;
}

void RecordPool::addWaiting(Names& names) const {
    for (const Files* files : {&empty_, &bin_}) {
        for (const auto& [number, file] : *files) names.insert(nameOf(file.path));
    }
}

/// Each file has one name at a time, and keeps it when it comes back from a recording. One that another program takes
/// meanwhile may count twice: then there is less room until the next time, never more than there should be.
bool RecordPool::recount(const std::function<bool(Names& names)>& addRecorded) {
    Names names;
    {
        const std::lock_guard guard(mutex_);
        if (!find()) return false;
        addWaiting(names);
        renamed_.emplace();
    }
    const bool isWhole = addRecorded(names);
    const std::lock_guard guard(mutex_);
    for (const auto& [from, to] : *renamed_) {
        names.erase(from);
        names.insert(to);
    }
    renamed_.reset();
    if (!isWhole || !find()) return false;
    addWaiting(names);
    if (names.empty()) made_ = 0;
    const int count = static_cast<int>(names.size()) + (hasMark_ ? 0 : 1);
    return names.empty() || (hasMark_ && count >= made_) || setHighest(count);
}

bool RecordPool::removeOthers() {
    const std::lock_guard guard(mutex_);
    if (!find()) return false;
    bool done = true;
    for (const auto& [number, file] : empty_) {
        if (file.number < 0) done &= disk_->remove(file.path);
    }
    return find() && done;
}

void RecordPool::plan(int files) {
    planned_ = files;
    limit_ = std::max(limit_.load(), files);
    surplus_ = excess();
}

void RecordPool::reduce(int files, int most) {
    planned_ = limit_ = files;
    surplus_ = std::clamp(made_ - files, 0, most);
}

void RecordPool::fill(int most) {
    for (int i = 0; i < most && takers_ == 0; ++i) {
        const std::lock_guard guard(mutex_);
        if (!make()) return;
    }
}

bool RecordPool::make() {
    if (!isMissingFiles()) return false;
    const std::string name = emptyName(made_ + 1);
    const std::string path = emptyFolder_ + "/" + name;
    // Another program may just be making it.
    const bool isThere = disk_->presenceOf(path) != Disk::Presence::No;
    if (!isThere && !(disk_->clear(path, fileSize_) && fits(path))) {
        if (isFull(path)) planned_ = made_.load();
        disk_->remove(path);
        return false;
    }
    enter(emptyFolder_, name);
    count();
    return true;
}

/// Whether somebody else has filled the disk, so that a file didn't get its room. Another program may just be making
/// it, too, or the process lack descriptors.
bool RecordPool::isFull(const std::string& path) const {
    quenor::DiskSpace space;
    return disk_->state() == Disk::Usable &&
           (disk_->open(path, FileUse::Alone) != nullptr || (disk_->space(space) && space.free < fileSize_));
}

/// The room that one has which waits, as far as it can be told.
std::int64_t RecordPool::roomOf(const std::string& path) {
    quenor::FileState file;
    if (disk_->presenceOf(path, file) == Disk::Presence::Yes) return file.room;
    if (disk_->state() == Disk::Failed) ++failures_[path];
    return fileSize_;
}

/// Whether it can be recorded into: where it has no room yet, the disk needs some. Others may have filled that, and
/// then no more recordings should go than a short one needs.
bool RecordPool::fits(const std::string& path) {
    const std::int64_t room = roomOf(path);
    quenor::DiskSpace space;
    return room >= fileSize_ || !disk_->space(space) || room + space.free >= fileSize_ / LeastPart;
}

int RecordPool::heldCount() {
    const std::lock_guard guard(mutex_);
    const bool areHeld = free_ <= 0 || roomOf(nextFiles().begin()->second.path) >= fileSize_ / 2;
    return areHeld ? made_.load() : std::max(made_ - free_, 0);
}

int RecordPool::shrink(int most) {
    const std::lock_guard guard(mutex_);
    const auto dropSome = [&] {
        int left = most;
        return drop([&]() -> Files* { return left-- > 0 ? &(bin_.empty() ? empty_ : bin_) : nullptr; });
    };
    const int gone = dropSome();
    // Another program may have taken the first one.
    return gone == 0 && free_ > 0 && find() ? dropSome() : gone;
}

/// Deletes the first of the files that it is told each time, until there are none. The number that went.
int RecordPool::drop(const std::function<Files*()>& next) {
    int gone = 0;
    for (Files* files; free_ > 0 && (files = next()) != nullptr; ++gone) {
        if (!disk_->remove(files->begin()->second.path)) break;
        files->erase(files->begin());
        count();
    }
    surplus_ = std::max(surplus_ - gone, 0);
    if (gone > 0) setHighest(made_ - gone);
    return gone;
}

bool RecordPool::renumber(int highest) {
    const std::lock_guard guard(mutex_);
    return find() && setHighest(highest);
}

/// Moves no more files than it has to. Those of other owners above that number become own ones: otherwise all that
/// these have ever made would count for ever.
bool RecordPool::setHighest(int highest) {
    std::set<int> used;  // numbers of own files
    std::vector<std::string> above;
    for (const auto& [number, file] : empty_) {
        if (number >= highest) {
            above.push_back(file.path);
        } else if (file.number >= 0) {
            used.insert(number);
        }
    }
    if (highest < std::max(static_cast<int>(used.size() + above.size()), 1)) return false;
    const auto path = [&](int number) { return emptyFolder_ + "/" + emptyName(number); };
    // Nobody records into that one: on a full disk it needs no room.
    if (empty_.empty()) return (disk_->clear(path(highest), fileSize_) || disk_->clear(path(highest), 0)) && find();
    const auto [lastNumber, last] = *empty_.rbegin();
    if (!above.empty()) above.pop_back();
    bool done = true;
    int unused = 1;
    for (const std::string& file : above) {
        const auto isTaken = [&] {  // by a file with a fault, too
            return used.contains(unused) || disk_->presenceOf(path(unused)) == Disk::Presence::Yes;
        };
        while (unused < highest && isTaken()) ++unused;
        done = done && disk_->move(file, path(unused++));
    }
    if (done && lastNumber != highest) done = disk_->move(last.path, path(highest));
    return find() && done;
}

int RecordPool::take(const std::function<std::string(int number)>& path) {
    ++takers_;
    const std::lock_guard guard(mutex_);
    --takers_;
    const auto takeOrMake = [&] {
        drop([this] { return fits(nextFiles().begin()->second.path) ? nullptr : &nextFiles(); });
        while (free_ <= 0 && make()) continue;
        return takeKnown(path);
    };
    // Other processes take and delete files, too, and put those of recordings where this one finds them.
    int result = takeOrMake();
    if (result == Result::RecordNoFreeFile && disk_->state() != Disk::Failed && find()) result = takeOrMake();
    // Where one could still be made and can't now, deleting something doesn't help.
    return result == Result::RecordNoFreeFile && isMissingFiles() ? Result::RecordIoError : result;
}

/// Not when the process has no descriptors left. Whether a single file can be opened says nothing about the others.
bool RecordPool::canOpenFiles() const {
    std::vector<quenor::FolderEntry> cameras;
    return disk_->list(RecordDay::recordFolder(disk_->root()), cameras);
}

/// A file that can't be taken, as somebody still plays it, is found again later.
int RecordPool::takeKnown(const std::function<std::string(int number)>& path) {
    while (free_ > 0) {
        Files& files = nextFiles();
        auto file = files.begin();
        if (StorageParams::instance().takesRandomFile()) {
            std::advance(file, random_() % (&files == &empty_ ? files.size() - 1 : files.size()));
        }
        const Waiting waiting = file->second;
        const bool isThere = disk_->presenceOf(waiting.path) == Disk::Presence::Yes;
        // First emptied, then named: a file never holds one camera's pictures under another's name.
        const bool isCleared = isThere && disk_->clear(waiting.path, fileSize_);
        const std::string place = isCleared ? path(waiting.number) : "";
        const bool isTaken = isCleared && disk_->move(waiting.path, place);
        const bool isOthers = !isTaken && errno == EWOULDBLOCK;  // another program is just taking it, too
        const bool hasFailed = !isTaken && disk_->state() == Disk::Failed;
        if (isThere && !isTaken && !hasFailed && !canOpenFiles()) return Result::RecordIoError;
        // The folder that it is for takes none, and no other file would fare better.
        const bool waitsStill =
            isCleared && !isTaken && !isOthers && disk_->open(waiting.path, FileUse::Alone) != nullptr;
        if (waitsStill && !hasFailed) return Result::RecordIoError;
        files.erase(file);
        count();
        if (isTaken && renamed_) renamed_->emplace_back(nameOf(waiting.path), nameOf(place));
        if (isTaken) return 0;
        if (!hasFailed) continue;
        ++failures_[waiting.path];
        return Result::RecordIoError;
    }
    return Result::RecordNoFreeFile;
}

bool RecordPool::give(const std::string& path, bool mayWait) {
    const std::lock_guard guard(mutex_);
    if (!(mayWait ? discard(*disk_, path) : moveToBin(*disk_, path))) return false;
    if (disk_->presenceOf(inBin(disk_->root(), path)) != Disk::Presence::No) enter(binFolder_, nameOf(path));
    count();
    return true;
}

}  // namespace vexcore
