#include "vexcore/recording/BackupServiceManager.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "platform/Clock.h"
#include "platform/ThreadWaker.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/disks/StorageLog.h"
#include "vexcore/recording/RecordBackup.h"

namespace vexcore {
namespace {

// After each second of a recording, as live recordings need the disks more.
constexpr std::int64_t LongestPause = quenor::Second / 5;
constexpr int PauseForCopy = 20;  // times as long as it took

}  // namespace

struct BackupServiceManager::Task {
    const RecordSource source;
    RecordBackup backup;
    std::atomic<bool> isStopped{false};
    quenor::ThreadWaker waker;
    int lastResult = 0;

    void stop() {
        isStopped = true;
        waker.wake();
    }
};

int BackupServiceManager::startBackup(const RecordSource& source) {
    const std::lock_guard guard(mutex_);
    for (const Service& service : services_) {
        if (service.task->source.isSameCamera(source)) return 0;
    }
    const auto task = std::make_shared<Task>(source, RecordBackup(directories_, source));
    services_.push_back({task, workers_.start("backupRecord", [this, task] { copyAll(*task); })});
    return 0;
}

int BackupServiceManager::stopBackup(const RecordSource& source) {
    const std::lock_guard guard(mutex_);
    const auto service = std::find_if(services_.begin(), services_.end(),
                                      [&](const Service& each) { return each.task->source.isSameCamera(source); });
    if (service == services_.end()) return -1;
    service->task->stop();
    workers_.retire(service->worker);
    services_.erase(service);
    return 0;
}

void BackupServiceManager::stop() {
    {
        const std::lock_guard guard(mutex_);
        for (const Service& service : services_) service.task->stop();
        services_.clear();
    }
    workers_.end();
}

/// From the task's own thread.
void BackupServiceManager::end(const Task& task) {
    const std::lock_guard guard(mutex_);
    const auto service =
        std::find_if(services_.begin(), services_.end(), [&](const Service& each) { return each.task.get() == &task; });
    if (service == services_.end()) return;
    workers_.retire(service->worker);
    services_.erase(service);
}

/// What the thread does every two seconds, as long as something couldn't be copied.
void BackupServiceManager::copyAll(Task& task) {
    if (!turns_.try_acquire()) return;
    struct Turn {
        ~Turn() { all.release(); }
        std::counting_semaphore<>& all;
    } const turn{turns_};
    std::int64_t begin = quenor::Clock::steady();
    const auto goesOn = [&] {
        task.waker.sleep(std::min(LongestPause, PauseForCopy * (quenor::Clock::steady() - begin)));
        begin = quenor::Clock::steady();
        return !task.isStopped;
    };
    int result = 0;
    while (result == 0 && !task.isStopped) result = task.backup.copyNext(goesOn);
    if (result == Result::RecordNoData) return end(task);
    if (result != Result::NotReady && !task.isStopped && std::exchange(task.lastResult, result) != result)
        WriteErrorLog.write(sourceFolderName(task.source), "backupRecord failed nRet:" + std::to_string(result));
}

}  // namespace vexcore
