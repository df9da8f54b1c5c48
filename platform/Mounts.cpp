#include "platform/Mounts.h"

#include <fcntl.h>
#include <mntent.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <cstdio>
#include <memory>
#include <set>
#include <vector>

#include "platform/DiskFault.h"
#include "platform/File.h"

namespace quenor {
namespace {

struct TableCloser {
    void operator()(std::FILE* table) const { endmntent(table); }
};

struct Mount {
    std::string source;
    std::string place;
};
std::vector<Mount> readTable(const char* path) {
    std::vector<Mount> mounts;
    const std::unique_ptr<std::FILE, TableCloser> table(setmntent(path, "re"));
    if (table == nullptr) return mounts;
    mntent entry;
    char text[8192];
    while (getmntent_r(table.get(), &entry, text, sizeof text) != nullptr) {
        mounts.push_back({entry.mnt_fsname, entry.mnt_dir});
    }
    return mounts;
}

constexpr char Mounted[] = "/proc/self/mounts", Wanted[] = "/etc/fstab";

std::set<std::string> placesIn(const char* path) {
    std::set<std::string> places;
    for (const Mount& mount : readTable(path)) places.insert(mount.place);
    return places;
}

}  // namespace

bool isBelowMissingMount(const std::string& path) {
    const std::set<std::string> mounted = placesIn(Mounted);
    for (const std::string& place : placesIn(Wanted)) {
        if (place.size() > 1 && liesIn(path, place) && !mounted.contains(place)) return true;
    }
    return false;
}

std::string mountPlace(const std::string& path) {
    std::string longest = "/";
    for (const std::string& place : placesIn(Mounted)) {
        if (place.size() > longest.size() && liesIn(path, place)) longest = place;
    }
    return longest;
}

std::string mountedFolder(const std::string& remote) {
    for (const char* table : {Mounted, Wanted}) {
        for (const Mount& mount : readTable(table)) {
            if (mount.source.starts_with("//") && liesIn(remote, mount.source)) {
                return mount.place + remote.substr(mount.source.size());
            }
        }
    }
    return "";
}

bool isMountedAt(const std::string& remote, const std::string& folder) {
    // What was mounted last at a place hides the others.
    Mount last;
    for (const Mount& mount : readTable(Mounted)) {
        if (liesIn(folder, mount.place) && mount.place.size() >= last.place.size()) last = mount;
    }
    return !last.source.empty() && liesIn(remote, last.source) &&
           last.place + remote.substr(last.source.size()) == folder;
}

bool isUnusedDisk(const std::string& device) {
    struct stat state;
    if (stat(device.c_str(), &state) != 0 || !S_ISBLK(state.st_mode)) return false;
    // The system gives a disk to one alone only when it isn't using it itself.
    const int handle = ::open(device.c_str(), O_RDONLY | O_EXCL | O_CLOEXEC);
    return handle >= 0 && ::close(handle) == 0;
}

bool isReadOnly(const std::string& path) {
    struct statvfs state;
    return statvfs(path.c_str(), &state) == 0 && (state.f_flag & ST_RDONLY) != 0;
}

bool refusesFiles(const std::string& folder) {
    if (!DiskFault::allows(folder, DiskFault::Writes)) return true;
    const int nameless = open(folder.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0600);
    if (nameless < 0) return isDiskFailure(errno);
    close(nameless);
    return false;
}

}  // namespace quenor
