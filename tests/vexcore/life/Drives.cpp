#include "tests/vexcore/life/Drives.h"

#include <sys/mount.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "platform/DiskFault.h"
#include "platform/File.h"
#include "tests/vexcore/life/Threads.h"
#include "vexcore/archive/RecordNames.h"

namespace life {

Drives* drives;

namespace {

std::string shelfOf(const Drive& drive) { return std::string(drive.root) + "-shelf"; }

void move(const std::string& from, const std::string& to) {
    if (mount(from.c_str(), to.c_str(), nullptr, MS_MOVE, nullptr) != 0)
        fail("a disk can't be moved: " + std::string(std::strerror(errno)));
}

Drive* findDrive(const std::string& path) {
    for (Drive& drive : *drives) {
        const std::size_t length = std::strlen(drive.root);
        if (path.starts_with(drive.root) && (path.size() == length || path[length] == '/')) return &drive;
    }
    return nullptr;
}

bool touch(const Drive* drive, const std::string& path, bool writes) {
    if (drive == nullptr) return true;
    if (writes && path.ends_with(".bakindex")) drives->lastArrival = machine->steady;
    while (drive->trouble == Drive::Hangs) sleep(Second / 10);
    if (drive->trouble == Drive::Slow) {
        sleep(drive->delay);
    } else if (random(drives->yields) == 0) {
        sleep(writes ? random(drive->pace + 1) : 0);
    }
    const bool isRefused = drive->trouble == Drive::Gone || (drive->trouble == Drive::ReadOnly && writes);
    if (isRefused) errno = drive->trouble == Drive::Gone ? EIO : EROFS;
    return !isRefused;
}

using Access = quenor::DiskFault::Access;

/// Of recordings it counts how large they are: next to them, all else is small on a real disk.
bool touch(const std::string& path, Access access, std::int64_t offset = 0, std::int64_t length = 0) {
    if (!isSimulated() || drives == nullptr) return true;
    Drive* drive = findDrive(path);
    if (!touch(drive, path, access != Access::Reads)) return false;
    if (drive == nullptr || !vexcore::isRecordFile(std::filesystem::path(path).filename())) return true;
    Throughput& throughput = drive->throughput;
    if (access == Access::BeginsSync) throughput.beginSync(path);
    if (access == Access::Syncs) throughput.sync(path);
    if (length > 0) access == Access::Reads ? throughput.read(path, offset, length) : throughput.write(path, length);
    return true;
}

}  // namespace

const char* nameOf(Drive::Trouble trouble) {
    static constexpr const char* names[] = {"works", "is slow",      "is read-only",    "is gone",
                                            "hangs", "is taken out", "breaks transfers"};
    return names[trouble];
}

Drive& addDrive(const std::string& folder, std::int64_t size) {
    Drive& drive = drives->all[drives->count++];
    std::snprintf(drive.root, sizeof drive.root, "%s", folder.c_str());
    std::filesystem::create_directories(folder);
    std::filesystem::create_directories(shelfOf(drive));
    const std::string options = "size=" + std::to_string(size);
    if (mount("tmpfs", drive.root, "tmpfs", 0, options.c_str()) != 0)
        throw Failure("a disk can't be mounted: " + std::string(std::strerror(errno)));
    return drive;
}

void removeDrives() {
    for (const Drive& drive : *drives) {
        for (const std::string& place : {std::string(drive.root), shelfOf(drive)}) umount2(place.c_str(), MNT_DETACH);
    }
    drives = nullptr;
}

void beginTrouble(Drive& drive, Drive::Trouble trouble, std::int64_t delay) {
    drive.trouble = drive.isServer && trouble == Drive::TakenOut ? Drive::Breaks : trouble;
    drive.delay = delay;
    if (drive.trouble != Drive::TakenOut) return;
    move(drive.root, shelfOf(drive));
    drive.throughput.forgetMemory();
}

void endTrouble(Drive& drive) {
    if (drive.trouble == Drive::TakenOut) move(shelfOf(drive), drive.root);
    drive.trouble = Drive::None;
}

std::string Drive::name() const { return isServer ? "me(secret)@ftp://127.0.0.1:" + std::to_string(ServerPort) : root; }

void Drive::fillUp() {
    isFull = true;
    std::ofstream file(path("others"), std::ios::binary);
    const std::string piece(4096, 'x');
    while (file.write(piece.data(), static_cast<std::streamsize>(piece.size())).flush()) continue;
}

void Drive::makeRoom() {
    isFull = false;
    std::filesystem::remove(path("others"));
}

}  // namespace life

// Files and folders ask it before they touch a disk.

namespace quenor {

bool DiskFault::allows(const std::string& path, Access access) { return life::touch(path, access); }

bool DiskFault::allowsReading(const std::string& path, std::int64_t offset, std::size_t length) {
    return life::touch(path, Reads, offset, static_cast<std::int64_t>(length));
}

bool DiskFault::reserves(const std::string&) { return true; }

std::size_t DiskFault::fitting(const File& file, std::int64_t offset, std::size_t length) {
    // Recordings have their room before they begin. To get that takes no time.
    std::error_code error;
    const auto present = static_cast<std::int64_t>(std::filesystem::file_size(file.path(), error));
    const auto taken = offset < present ? static_cast<std::int64_t>(length) : 0;
    return life::touch(file.path(), Writes, offset, taken) ? length : 0;
}

}  // namespace quenor
