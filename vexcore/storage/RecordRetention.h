#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/File.h"
#include "vexcore/storage/SourcePolicy.h"

namespace vexcore {

class Disk;

/// Says which recordings on a disk may go, and when:
/// - For room, the earliest of all cameras that are recorded in a cycle.
/// - For its age, what ended longer ago than its camera's days to keep.
/// - A camera follows the policy by which it was last recorded onto this disk. The disk remembers it, so it holds when
///   the camera is gone, after a restart, and for other programs that record there.
/// - Cameras that the disk knows nothing of, as on older ones, make room like those in a cycle when recorders have run
///   with it for a day, counted over restarts: until then the application may still name them.
/// What is locked or in use stays in any case. Whoever deletes looks at that at the last moment.
class RecordRetention {
public:
    RecordRetention();

    /// This program records these cameras now, by these policies. For all others the disk's word counts.
    void follow(const std::vector<SourcePolicy>& policies);
    /// One more of them. A camera that is closed already only gets what is still unknown of it.
    void add(const SourcePolicy& policy);
    /// May take long when something is new: learns what the disk remembers in a folder, and writes there what it
    /// doesn't know. False when it can't be written.
    bool remember(Disk& disk, const std::string& folder);

    bool makesRoom(const RecordSource& source) const;
    /// True once after a camera that kept its recordings has begun to make room.
    bool takeNewcomer();
    /// How many cameras this program records now.
    int countOwn() const;
    /// How many cameras are recorded in a cycle.
    std::size_t countCycling() const;
    /// What ended before that time is too old; nothing where age doesn't count.
    std::optional<std::int64_t> outdatedBefore(const RecordSource& source, std::int64_t now) const;

private:
    struct Policy {
        int days = 0;
        bool isOwn = false;   // otherwise the disk's word counts
        bool isNews = false;  // for the disk, and counts until that knows it
    };
    void take(const SourcePolicy& policy);
    void setDays(Policy& policy, int days);
    bool hasNews() const;
    void setKnown();
    bool isAsSeen(Disk& disk, const std::string& path) const;
    std::string merge(const std::string& note, std::uint64_t disk);
    std::int64_t runSeconds() const;
    std::optional<int> daysOf(const RecordSource& source) const;

    std::mutex noteMutex_;                        // held over the disk
    std::optional<quenor::FileState> seen_;       // the disk's note, when it was read
    std::int64_t nextLook_ = 0, nextRepair_ = 0;  // on the steady clock

    mutable std::mutex mutex_;                                // for moments
    std::map<std::pair<std::string, int>, Policy> policies_;  // by device and camera
    bool hasNews_ = false;                                    // for the disk
    bool hasNewcomer_ = false;
    bool isRead_ = false;
    std::uint64_t disk_ = 0;  // its number
    std::int64_t start_;      // on the steady clock: recorders have run with that disk since, if they had never stopped
    std::int64_t knownRun_ = 0;  // seconds of it that the disk knows
};

}  // namespace vexcore
