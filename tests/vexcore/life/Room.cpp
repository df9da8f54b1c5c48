#include "tests/vexcore/life/Room.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <set>

#include "tests/vexcore/life/Drives.h"

namespace life {
namespace {

namespace fs = std::filesystem;

/// The recordings on a disk: of each camera, when its files begin.
using Begins = std::map<const Camera*, std::multiset<std::int64_t>>;

void listFiles(const Drive& drive, Begins& begins) {
    std::error_code error;
    for (const auto& file : fs::recursive_directory_iterator(drive.path("record"), error)) {
        const fs::path path = file.path();
        if (path.parent_path().filename() == "recycleBin" || !vexcore::isRecordFile(path.filename())) continue;
        const std::string source = path.parent_path().parent_path().filename();
        const auto name = vexcore::parseRecordFileName(path.filename(), source);
        for (const Camera& camera : *ledger) {
            if (name && name->source.isSameCamera(camera.source())) begins[&camera].insert(name->beginTime);
        }
    }
}

/// When the file may have begun that held a picture. What was surely recorded before may have filled it.
std::int64_t earliestBegin(const Camera& camera, int number) {
    std::int64_t size = 0;
    int first = number;
    while (first > 0 && size < ledger->fileSize) {
        if (camera.pictures[--first].isDue)
            size += camera.pictures[first].isKey ? 4 * camera.pictureSize : camera.pictureSize;
    }
    const auto earlier = [](const Picture& a, const Picture& b) { return a.time < b.time; };  // clocks may go back
    return std::min_element(camera.pictures + first, camera.pictures + number + 1, earlier)->time / Second;
}

/// Whether something was locked in a file that begins then, and the next one at the end, or needs its last key picture.
bool holdsLocked(const Camera& camera, std::int64_t begin, std::int64_t end) {
    if (end != Forever) end += camera.groupSeconds();
    return std::any_of(camera.pictures, camera.pictures + camera.count, [&](const Picture& picture) {
        return picture.mayBeLocked && picture.time / Second >= begin - 2 && picture.time / Second - 2 <= end;
    });
}

int countLocked(const Camera& camera, const std::multiset<std::int64_t>& files) {
    if (camera.lockedCount == 0) return 0;
    int count = 0;
    for (auto file = files.begin(); file != files.end(); ++file) {
        const auto next = std::next(file);
        count += holdsLocked(camera, *file, next == files.end() ? Forever : *next) ? 1 : 0;
    }
    return count;
}

/// Whether a file that begins then was recorded before that moment, as far as its pictures tell. With wrong clocks,
/// what is recorded later may have an earlier time.
bool wasRecordedBefore(const Camera& camera, std::int64_t begin, std::int64_t sent) {
    const auto isNear = [begin](std::int64_t time) { return time != 0 && std::abs(time / Second - begin) <= 10; };
    return std::none_of(camera.pictures + camera.firstSince(sent), camera.pictures + camera.count,
                        [&](const Picture& picture) { return isNear(picture.time) || isNear(picture.otherTime); });
}

}  // namespace

Room countRoom(bool isForBackups) {
    Room room;
    for (const Drive& drive : *drives) {
        if (drive.isForBackups != isForBackups || drive.trouble != Drive::None) continue;
        Begins begins;
        listFiles(drive, begins);
        int recorded = 0;
        for (const auto& [camera, files] : begins) {
            recorded += static_cast<int>(files.size());
            room.kept += camera->isCycle ? countLocked(*camera, files) : static_cast<int>(files.size());
        }
        room.all += drive.isFull ? recorded : drive.files - 1;  // others may have put something into their place
        room.recorded += recorded;
        room.hasTooMany |= recorded > drive.files - 1;
    }
    return room;
}

bool beginsOnServer(const Camera& camera, std::int64_t first, std::int64_t last) {
    Begins begins;
    for (const Drive& drive : *drives) {
        if (drive.isServer) listFiles(drive, begins);
    }
    const auto& files = begins[&camera];
    const auto next = files.lower_bound(first);
    return next != files.end() && *next <= last;
}

int countOlderFiles(const Camera& camera, int number) {
    Begins begins;
    for (const Drive& drive : *drives) {
        if (!drive.isForBackups) listFiles(drive, begins);
    }
    const std::int64_t limit = earliestBegin(camera, number) - 5;
    int older = 0;
    for (const auto& [other, files] : begins) {
        if (!other->isCycle) continue;
        for (auto file = files.begin(); file != files.end() && *file < limit; ++file) {
            const auto next = std::next(file);
            const bool mayGo = next != files.end() && !holdsLocked(*other, *file, *next);
            if (mayGo && wasRecordedBefore(*other, *file, camera.pictures[number].sent)) ++older;
        }
    }
    return older;
}

}  // namespace life
