#pragma once

#include <list>
#include <memory>
#include <mutex>
#include <semaphore>

#include "vexcore/disks/DiskWorkers.h"
#include "vexcore/storage/RecordDirectories.h"

namespace vexcore {

/// Brings home what cameras recorded onto backup disks: a thread for each of these cameras, until nothing is left
/// there. They take turns, as all cameras of a disk come home together.
class BackupServiceManager {
public:
    explicit BackupServiceManager(RecordDirectories& directories) : directories_(directories) {}
    ~BackupServiceManager() { stop(); }

    /// 0, also when it runs already.
    int startBackup(const RecordSource& source);
    /// Doesn't wait for the thread. -1 when there is none.
    int stopBackup(const RecordSource& source);
    void stop();

private:
    struct Task;
    struct Service {
        std::shared_ptr<Task> task;
        std::shared_ptr<DiskWorkers::Worker> worker;
    };
    void copyAll(Task& task);
    void end(const Task& task);

    RecordDirectories& directories_;
    std::counting_semaphore<> turns_{4};
    std::mutex mutex_;
    std::list<Service> services_;
    DiskWorkers workers_;  // last, so that they end before what they use
};

}  // namespace vexcore
