#pragma once

#include <string>
#include <vector>

#include "vexcore/archive/RecordChoice.h"
#include "vexcore/disks/Disk.h"

namespace vexcore {

/// What somebody looks for among pictures. Times are milliseconds, the end itself left out; an end of 0 is none.
struct SnapshotQuery {
    CameraChoice cameras = {};
    std::int64_t begin = 0;
    std::int64_t end = 0;
    int policyTypes = 0;  // bits as in SnapshotIndexEntry, of which one is enough; 0 is any
};

struct StoredSnapshot {
    RecordSource source;
    std::string name;  // as SnapshotName reads it
    std::int64_t time = 0;
    std::int32_t length = 0;
    int policyType = 0;
};

// For the program that has stored pictures. Each gives 0 or a record code, and does what it can on all disks.

/// In the order of their time.
int searchSnapshots(const Disks& disks, const SnapshotQuery& query, std::vector<StoredSnapshot>& found);
/// The picture that was taken at exactly that time.
int readSnapshot(const Disks& disks, const RecordSource& source, std::int64_t time, std::string& picture);
int deleteSnapshots(const Disks& disks, const SnapshotQuery& query);

}  // namespace vexcore
