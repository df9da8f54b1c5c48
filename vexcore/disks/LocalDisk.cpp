#include "vexcore/disks/LocalDisk.h"

#include <algorithm>
#include <cerrno>

#include "base/log/DebugPrinter.h"
#include "platform/Clock.h"
#include "platform/Mounts.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/DiskMarks.h"
#include "vexcore/disks/MountMemory.h"

namespace vexcore {

using quenor::File;

namespace {

constexpr std::int64_t Patience = 10 * quenor::Second;

class LocalFile : public DiskFile {
public:
    LocalFile(LocalDisk& disk, File file) : disk_(disk), file_(std::move(file)) {}

    std::int64_t read(void* buffer, std::size_t length, std::int64_t offset) override {
        const std::int64_t count = file_.read(buffer, length, offset);
        disk_.judge(count >= 0);
        return count;
    }
    bool write(const void* data, std::size_t length, std::int64_t offset) override {
        return disk_.judge(file_.write(data, length, offset));
    }
    bool sync() override { return disk_.judge(file_.sync()); }
    std::int64_t length() override { return file_.length(); }

private:
    LocalDisk& disk_;
    File file_;
};

unsigned modeFor(FileUse use) {
    if (use == FileUse::Read || use == FileUse::Play || use == FileUse::Alone) return File::Read;
    return use == FileUse::Append ? File::Read | File::Write | File::Create : File::Read | File::Write;
}

/// False when the file is in use in a way that excludes this one.
bool lockFor(FileUse use, File& file) {
    if (use == FileUse::Read) return true;
    if (use == FileUse::Change) return file.lock(File::Lock::Exclusive, true);
    return file.lock(use == FileUse::Alone ? File::Lock::Exclusive : File::Lock::Shared);
}

}  // namespace

bool LocalDisk::judge(bool done) {
    if (done || !quenor::isDiskFailure(errno) || state_ == Failed) return done;
    quenor::DebugPrinter::print(1, "The disk of %s failed: error %d\n", root().c_str(), errno);
    state_ = Failed;
    return false;
}

Disk::State LocalDisk::state() const {
    const std::int64_t since = checkingSince_;
    return since != 0 && quenor::Clock::steady() - since > Patience ? Failed : state_.load();
}

bool LocalDisk::isRightDisk(std::uint64_t disk) { return disk_ == 0 ? isWhereItWas(root()) : disk_ == disk; }

Disk::State LocalDisk::check() {
    checkingSince_ = quenor::Clock::steady();
    quenor::FileState root;
    const bool there = quenor::readFileState(this->root(), root) && root.isFolder &&
                       !quenor::isBelowMissingMount(this->root()) && !quenor::isReadOnly(this->root());
    const bool isRight = there && isRightDisk(root.disk);
    if (isRight) disk_ = root.disk;
    state_ = isRight && !isMarkedFailed(this->root()) ? Usable : Failed;
    checkingSince_ = 0;
    return state_;
}

std::unique_ptr<DiskFile> LocalDisk::open(const std::string& path, FileUse use) {
    File file;
    if (!judge(file.open(place(path), modeFor(use))) || !lockFor(use, file)) return nullptr;
    // Until it was locked, somebody could still take it away for other recordings.
    if (use != FileUse::Read && Disk::presenceOf(path) != Presence::Yes) return nullptr;
    return std::make_unique<LocalFile>(*this, std::move(file));
}

Disk::Presence LocalDisk::presenceOf(const std::string& path, quenor::FileState& state) {
    if (judge(quenor::readFileState(place(path), state))) return Presence::Yes;
    return errno == ENOENT || errno == ENOTDIR ? Presence::No : Presence::Unknown;
}

bool LocalDisk::list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) {
    return judge(quenor::listFolder(place(folder), entries));
}

bool LocalDisk::makeFolder(const std::string& path) {
    quenor::FileState state;
    if (presenceOf(path, state) == Presence::Yes) return state.isFolder;
    // Never the root itself: where it is missing, its disk is.
    for (std::size_t end = root().size(); end < path.size();) {
        end = std::min(path.find('/', end + 1), path.size());
        if (!judge(quenor::makeSubfolder(place(path.substr(0, end))))) return false;
    }
    return path.size() > root().size();
}

bool LocalDisk::removeEmptyFolder(const std::string& path) { return judge(quenor::removeEmptyFolder(place(path))); }

/// True with the file locked for this one alone.
bool LocalDisk::isFree(const quenor::FilePlace& place, File& file) {
    return judge(file.open(place, File::Read)) && file.lock(File::Lock::Exclusive);
}

bool LocalDisk::move(const std::string& from, const std::string& to) {
    File file;
    const quenor::FilePlace source = place(from);
    return isFree(source, file) && judge(quenor::moveFile(source, place(to), quenor::Existing::Keep));
}

bool LocalDisk::remove(const std::string& path) {
    File file;
    const quenor::FilePlace place = this->place(path);
    return isFree(place, file) && judge(quenor::removeFile(place));
}

bool LocalDisk::clear(const std::string& path, std::int64_t length) {
    File file;
    return judge(file.open(place(path), File::Read | File::Write | File::Create)) && file.lock(File::Lock::Exclusive) &&
           judge(file.clear(length));
}

bool LocalDisk::space(quenor::DiskSpace& space) { return judge(quenor::readDiskSpace(root(), space)); }

}  // namespace vexcore
