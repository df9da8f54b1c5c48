#include "platform/Mounts.h"

#include <mntent.h>
#include <sys/statvfs.h>

#include <cstdio>
#include <memory>
#include <set>

#include "platform/DiskFault.h"

namespace quenor {
namespace {

struct TableCloser {
    void operator()(std::FILE* table) const { endmntent(table); }
};

/// The places that a table of mounts names.
std::set<std::string> placesIn(const char* path) {
    std::set<std::string> places;
    const std::unique_ptr<std::FILE, TableCloser> table(setmntent(path, "re"));
    if (table == nullptr) return places;
    mntent entry;
    char text[8192];
    while (getmntent_r(table.get(), &entry, text, sizeof text) != nullptr) places.insert(entry.mnt_dir);
    return places;
}

bool liesIn(const std::string& path, const std::string& folder) {
    return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}

}  // namespace

bool isBelowMissingMount(const std::string& path) {
    const std::set<std::string> mounted = placesIn("/proc/self/mounts");
    for (const std::string& place : placesIn("/etc/fstab")) {
        if (place.size() > 1 && liesIn(path, place) && !mounted.contains(place)) return true;
    }
    return false;
}

std::string mountPlace(const std::string& path) {
    std::string longest = "/";
    for (const std::string& place : placesIn("/proc/self/mounts")) {
        if (place.size() > longest.size() && liesIn(path, place)) longest = place;
    }
    return longest;
}

bool isReadOnly(const std::string& path) {
    if (!DiskFault::allows(path, DiskFault::Writes)) return true;
    struct statvfs state;
    return statvfs(path.c_str(), &state) == 0 && (state.f_flag & ST_RDONLY) != 0;
}

}  // namespace quenor
