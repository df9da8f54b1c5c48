#include "vexcore/disks/LocalDisk.h"

#include <algorithm>
#include <cerrno>
#include <iterator>
#include <system_error>

#include "platform/Clock.h"
#include "platform/Mounts.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/DiskMarks.h"
#include "vexcore/disks/LocalFile.h"
#include "vexcore/disks/MountMemory.h"
#include "vexcore/disks/StorageLog.h"

namespace vexcore {

using quenor::File;

namespace {

constexpr std::int64_t Patience = 10 * quenor::Second;
constexpr char NotMounted[] = "isn't mounted", Replaced[] = "isn't the one that was there before",
               Unreadable[] = "can't be read";

/// Whether that only says what is there and what isn't.
bool isAnswer(int error) {
    static constexpr int answers[] = {ENOENT, ENOTDIR, EEXIST, ENOTEMPTY, EBADF};
    return std::find(std::begin(answers), std::end(answers), error) != std::end(answers);
}

unsigned modeFor(FileUse use) {
    if (use == FileUse::Read || use == FileUse::Play) return File::Read;
    return use == FileUse::Append ? File::Read | File::Write | File::Create : File::Read | File::Write;
}

/// False when the file is in use in a way that excludes this one.
bool lockFor(FileUse use, File& file) {
    if (use == FileUse::Read) return true;
    if (use == FileUse::Change) return file.lock(File::Lock::Exclusive, true);
    if (use == FileUse::Play) return file.lock(File::Lock::Shared, true);
    return file.lock(use == FileUse::Alone ? File::Lock::Exclusive : File::Lock::Shared);
}

}  // namespace

void LocalDisk::closeFiles() {
    std::set<std::shared_ptr<SharedFile>> used;
    {
        const std::lock_guard guard(mutex_);
        used = used_;
    }
    for (const auto& file : used) file->leave();
}

bool LocalDisk::hasFewFilesOpen() {
    constexpr std::size_t few = 32;
    const std::lock_guard guard(mutex_);
    return used_.size() <= few;
}

void LocalDisk::fail() {
    state_ = Failed;
    ++failures_;
}

bool LocalDisk::judge(bool done, const std::string& path) {
    if (done) return true;
    const int error = errno;
    if (quenor::isDiskFailure(error)) fail();
    if (error == EHOSTDOWN) isSilent_ = true;
    if (error == ENOSPC || error == EDQUOT) ++refusals_;
    if (!isAnswer(error)) errors_.log(path.empty() ? root() : path, std::generic_category().message(error));
    errno = error;
    return false;
}

bool LocalDisk::judgePart(bool done, const std::string& path) {
    if (done || errno != EIO) return judge(done);
    errors_.log(path, "a part can't be read");
    errno = EIO;
    return false;
}

bool LocalDisk::judgeReading(bool done, const std::string& path) {
    if (judge(done, path)) return true;
    if (quenor::isDiskFailure(errno)) isReadable_ = false;
    return false;
}

bool LocalDisk::hangs() const {
    const std::int64_t since = checkingSince_;
    return since != 0 && quenor::Clock::steady() - since > Patience;
}

Disk::State LocalDisk::state() const { return hangs() ? Failed : state_.load(); }

/// One that comes back may have another number, and a new one in its place has. Either is taken once the files of the
/// old one are closed.
bool LocalDisk::isRightDisk(std::uint64_t disk) {
    if (disk_ == 0) return isWhereItWas(root());
    if (disk_ == disk || !isLeft_) return disk_ == disk;
    const std::string place = quenor::mountPlace(root());
    const std::lock_guard guard(mutex_);
    return place != "/" && place == mountPlace_;
}

/// Null when the disk is there. One that can't be read or written may come back to itself.
const char* LocalDisk::whyTakenOut(quenor::FileState& state) {
    if (!quenor::readFileState(root(), state)) return errno == ENOENT || errno == ENOTDIR ? "isn't there" : nullptr;
    if (!state.isFolder) return "is no folder";
    if (quenor::isBelowMissingMount(root())) return NotMounted;
    if (!isRightDisk(state.disk)) return Replaced;
    if (disk_ != state.disk) {
        const std::string place = quenor::mountPlace(root());
        const std::lock_guard guard(mutex_);
        mountPlace_ = place;
        disk_ = state.disk;
    }
    return nullptr;
}

Disk::State LocalDisk::check() {
    checkingSince_ = quenor::Clock::steady();
    const bool hasFailed = state_ == Failed;
    quenor::FileState state;
    const char* reason = whyTakenOut(state);
    if (reason == nullptr && isMarkedFailed(root())) reason = "is marked as failed";
    isLeft_ = reason != nullptr;
    isBarePlace_ = reason == NotMounted || reason == Replaced;
    if (isLeft_ && (!isBarePlace_ || state.disk != present_)) closeFiles();
    if (state.disk != 0) present_ = state.disk;
    if (reason == nullptr && state.disk == 0) reason = Unreadable;
    if (reason != Unreadable) isSilent_ = false;
    isReadable_ = reason == nullptr || isBarePlace_;
    if (reason == nullptr && (quenor::isReadOnly(root()) || (hasFailed && quenor::refusesFiles(root()))))
        reason = "can't be written";
    reason == nullptr ? state_.store(Usable) : fail();
    if (lastReason_.exchange(reason) != reason && reason != nullptr)
        DiskErrorLog.write(root(), std::string("the disk ") + reason);
    checkingSince_ = 0;
    return state_;
}

std::unique_ptr<DiskFile> LocalDisk::open(const std::string& path, FileUse use) {
    File file;
    const unsigned mode = modeFor(use);
    const bool isOpen = mode == File::Read
                            ? (!isLeft_ || isBarePlace_) && judgeReading(file.open(placeToRead(path), mode), path)
                            : !isLeft_ && judge(file.open(place(path), mode), path);
    if (isOpen && use == FileUse::Append && file.length() == 0) file.changeInPlace();
    if (isOpen && (use == FileUse::Record || use == FileUse::Change)) file.giveBackRest();
    if (!isOpen || !lockFor(use, file)) return nullptr;
    // Until it was locked, somebody could still take it away for other recordings.
    if (use != FileUse::Read && Disk::presenceOf(path) != Presence::Yes) return nullptr;
    return std::make_unique<LocalFile>(*this, std::move(file));
}

Disk::Presence LocalDisk::presenceOf(const std::string& path, quenor::FileState& state) {
    if (judgeReading(quenor::readFileState(placeToRead(path), state), path)) return Presence::Yes;
    return errno == ENOENT || errno == ENOTDIR ? Presence::No : Presence::Unknown;
}

bool LocalDisk::list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) {
    return judgeReading(quenor::listFolder(placeToRead(folder), entries), folder);
}

bool LocalDisk::makeFolder(const std::string& path) {
    quenor::FileState state;
    if (presenceOf(path, state) == Presence::Yes) return state.isFolder;
    // Never the root itself: where it is missing, its disk is.
    for (std::size_t end = root().size(); end < path.size();) {
        end = std::min(path.find('/', end + 1), path.size());
        if (!judge(quenor::makeSubfolder(place(path.substr(0, end))), path)) return false;
    }
    return path.size() > root().size();
}

bool LocalDisk::removeEmptyFolder(const std::string& path) {
    return judge(quenor::removeEmptyFolder(place(path)), path);
}

/// True with the file locked for this one alone. Where it lies on another computer, only who may write can do that.
bool LocalDisk::isFree(const quenor::FilePlace& place, File& file) {
    const bool isOpen = file.open(place, File::Read | File::Write) ||
                        ((errno == EISDIR || errno == EACCES) && file.open(place, File::Read));  // or somebody else's
    return judge(isOpen, place.path()) && file.lock(File::Lock::Exclusive);
}

bool LocalDisk::move(const std::string& from, const std::string& to) {
    File file;
    const quenor::FilePlace source = place(from);
    return isFree(source, file) && judge(quenor::moveFile(source, place(to), quenor::Existing::Keep), to);
}

bool LocalDisk::remove(const std::string& path) {
    File file;
    const quenor::FilePlace place = this->place(path);
    return isFree(place, file) && judge(quenor::removeFile(place), path);
}

bool LocalDisk::clear(const std::string& path, std::int64_t length) {
    File file;
    return judge(file.open(place(path), File::Read | File::Write | File::Create), path) &&
           file.lock(File::Lock::Exclusive) && judge(file.clear(length), path);
}

/// Without its disk the place has the room of the one around it.
bool LocalDisk::space(quenor::DiskSpace& space) {
    return !isBarePlace_ && judgeReading(quenor::readDiskSpace(root(), space));
}

}  // namespace vexcore
