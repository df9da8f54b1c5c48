#include "vexcore/storage/RecordRoom.h"

#include <algorithm>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"

namespace vexcore {
namespace {

using Directories = std::vector<std::shared_ptr<RecordDirectory>>;
using Waiting = RecordDirectory::Waiting;

/// Those that can't make a file for another reason than a lack of room are left out from then on.
int createFile(Directories& directories, const RecordRequest& request, RecordPlace& place,
               std::shared_ptr<RecordDirectory>& directory) {
    int result = Result::RecordNoFreeFile;
    for (auto next = directories.begin(); next != directories.end();) {
        RecordRequest wanted = request;
        wanted.mayContinue = request.mayContinue && (request.last == nullptr || request.last == *next);
        const Waiting waiting(**next);
        (*next)->rememberPolicies();
        const int created =
            (*next)->hasRoom() || wanted.mayContinue ? (*next)->createFile(wanted, place) : Result::RecordNoFreeFile;
        if (created == 0) directory = *next;
        if (created == 0) return 0;
        if (created != Result::RecordNoFreeFile) result = created;
        next = created == Result::RecordNoFreeFile ? std::next(next) : directories.erase(next);
    }
    return directories.empty() ? result : Result::RecordNoFreeFile;
}

/// Room that costs no recording: others may have given some back since somebody asked last.
bool findsRoom(const Directories& directories, bool (RecordDirectory::*search)()) {
    return std::any_of(directories.begin(), directories.end(), [&](const auto& directory) {
        const Waiting waiting(*directory);
        return (*directory.*search)();
    });
}

struct Candidate {
    std::shared_ptr<RecordDirectory> directory;
    std::optional<OldRecord> record;
};

/// When both lie ahead of the clock, it has probably gone back. Then only their own times tell, as one of them may have
/// been found before.
bool isEarlier(const OldRecord& one, const OldRecord& other) {
    const std::int64_t now = quenor::Clock::localWall() / quenor::Second;
    if (std::min(one.beginTime, other.beginTime) > now) return one.beginTime < other.beginTime;
    return one.latestBegin < other.latestBegin;
}

Candidate earliestOf(const Directories& directories) {
    Candidate earliest;
    for (const auto& directory : directories) {
        const Waiting waiting(*directory);
        auto record = directory->isUsable() && directory->room().isOpen() ? directory->earliest() : std::nullopt;
        if (!record || (earliest.record && !isEarlier(*record, *earliest.record))) continue;
        earliest = {directory, std::move(record)};
    }
    return earliest;
}

/// Each camera gets another one. At midnight all come at once, and would otherwise wait for the same recording, all but
/// the first in vain.
Candidate takeEarliest(const Directories& directories, const RecordRequest& request) {
    while (true) {
        Candidate earliest = earliestOf(directories);
        if (request.isOver()) return {};  // to find it may have taken long
        if (!earliest.record || earliest.directory->take(*earliest.record)) return earliest;
    }
}

int replace(const Candidate& old, const RecordRequest& request, RecordPlace& place,
            std::shared_ptr<RecordDirectory>& directory) {
    RecordRequest fresh = request;
    fresh.mayContinue = false;
    const Waiting waiting(*old.directory);
    if (!old.directory->room().enter()) return Result::RecordNoRoom;
    const int result = old.directory->replace(*old.record, fresh, place);
    if (result == 0) directory = old.directory;
    return result;
}

/// Where files get their room as they are written, a disk that others have filled may have less than a file can hold.
std::int64_t roomOf(const RecordPlace& place) {
    quenor::FileState file;
    quenor::DiskSpace space;
    const bool isKnown = place.disk->presenceOf(place.path(), file) == Disk::Presence::Yes && place.disk->space(space);
    return isKnown ? std::min(file.room + space.free, place.sizeLimit) : place.sizeLimit;
}

}  // namespace

int findRoom(Directories directories, const RecordRequest& request, bool isCycle, RecordPlace& place,
             std::shared_ptr<RecordDirectory>& directory) {
    int result = createFile(directories, request, place, directory);
    const bool hadRoom = result == 0;
    while (result == Result::RecordNoFreeFile) {
        if (findsRoom(directories, &RecordDirectory::reclaim)) {
            result = createFile(directories, request, place, directory);
            if (result != Result::RecordNoFreeFile) break;
        }
        const Candidate earliest = isCycle ? takeEarliest(directories, request) : Candidate();
        if (request.isOver()) return Result::RecordFrameDropped;
        if (!earliest.record) {
            if (findsRoom(directories, &RecordDirectory::recount))
                result = createFile(directories, request, place, directory);
            break;
        }
        // If it can't go, somebody has locked it or plays it. Then the next one is asked.
        result = replace(earliest, request, place, directory);
    }
    if (result == Result::RecordNoFreeFile && isCycle && request.ended)
        result = replace({request.endedIn, request.ended}, request, place, directory);
    if (result == 0 && !hadRoom) {
        place.roomMade = quenor::Clock::steady();
        place.room = roomOf(place);
    }
    return result == Result::RecordNoFreeFile ? Result::RecordNoRoom : result;
}

}  // namespace vexcore
