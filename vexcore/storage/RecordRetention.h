#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "vexcore/storage/SourcePolicy.h"

namespace vexcore {

class Disk;

/// Says which recordings on a disk may go, and when:
/// - For room, the earliest of all cameras that are recorded in a cycle.
/// - For its age, what ended longer ago than its camera's days to keep.
/// - A camera follows the policy by which it was last recorded onto this disk. The disk remembers it, so it holds when
///   the camera is gone, and after a restart.
/// - Cameras that the disk knows nothing of, as on older ones, make room like those in a cycle from a day after the
///   start: until then the application may still name them.
/// What is locked or in use stays in any case. Whoever deletes looks at that at the last moment.
class RecordRetention {
public:
    RecordRetention();

    /// Cameras are recorded by these policies now.
    void follow(const std::vector<SourcePolicy>& policies);
    /// May take long: learns what the disk remembers in a folder, and writes there what is new. Other programs may
    /// record onto it, too, so it looks again each minute. For one thread.
    void remember(Disk& disk, const std::string& folder);

    bool makesRoom(const RecordSource& source) const;
    /// How many cameras are recorded in a cycle.
    std::size_t countCycling() const;
    /// What ended before that time is too old; nothing where age doesn't count.
    std::optional<std::int64_t> outdatedBefore(const RecordSource& source, std::int64_t now) const;

private:
    struct Policy {
        int days = 0;
        bool isOwn = false;  // otherwise the disk's word counts
    };
    void learn(const std::string& note);
    std::optional<int> daysOf(const RecordSource& source) const;

    const std::int64_t start_;  // on the steady clock
    std::int64_t nextLook_ = 0;
    mutable std::mutex mutex_;
    std::map<std::pair<std::string, int>, Policy> policies_;  // by device and camera
    bool hasNews_ = false;                                    // for the disk
};

}  // namespace vexcore
