#pragma once

#include <list>
#include <memory>
#include <mutex>
#include <vector>

#include "vexcore/disks/DiskWorkers.h"
#include "vexcore/storage/RecordDirectories.h"

namespace vexcore {

/// Brings home what cameras recorded onto backup disks. All cameras of a disk come home together: a few threads take
/// one after the other, until nothing is left there.
class BackupServiceManager {
public:
    explicit BackupServiceManager(RecordDirectories& directories) : directories_(directories) {}
    ~BackupServiceManager() { stop(); }

    /// 0, also when it is coming home already. Result::NoThread when the system has none to give: then ask again later.
    int startBackup(const RecordSource& source);
    /// Doesn't wait for the thread. -1 when it isn't coming home.
    int stopBackup(const RecordSource& source);
    void stop();

    /// How long a thread rests after a piece that took so long to read, to write and to get safe, as live cameras go
    /// first. An idle disk gets as much rest as work. One that is slow, or that others use, takes longer for a piece:
    /// it is left alone for longer still.
    static std::int64_t restAfter(std::int64_t work);

private:
    struct Camera;
    std::shared_ptr<Camera> takeNext();
    void work();
    void bringHome(Camera& camera);
    void leave(Camera& camera, int result, std::int64_t duration);
    void retireWorkers();

    RecordDirectories& directories_;
    std::mutex mutex_;
    std::list<std::shared_ptr<Camera>> cameras_;  // that who waits longest is the first of
    std::vector<std::shared_ptr<DiskWorkers::Worker>> copying_;
    DiskWorkers workers_;  // last, so that they end before what they use
};

}  // namespace vexcore
