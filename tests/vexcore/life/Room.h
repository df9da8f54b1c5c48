#pragma once

#include "tests/vexcore/life/Ledger.h"

namespace life {

// What really lies on the disks, for whoever judges whether recordings had to make room.

/// Files on the disks that work now, those for backups or the others: how many recordings there may be, how many there
/// are, and how many of these never make room.
struct Room {
    int all = 0, recorded = 0, kept = 0;
    bool hasTooMany = false;  // on one disk, whose own earliest go then
};
Room countRoom(bool isForBackups);
/// Whether a file on a server begins in that time. Nobody knows what its first pictures build on.
bool beginsOnServer(const Camera& camera, std::int64_t first, std::int64_t last);
/// How many recordings of cameras in a cycle are older than the file in which a picture was, and may go.
int countOlderFiles(const Camera& camera, int number);

}  // namespace life
