#include "vexcore/appliance/DiskOperations.h"

#include <algorithm>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/appliance/DiskCommands.h"

namespace vexcore {
namespace {

constexpr std::int64_t LongestPause = 120 * quenor::Second;

bool isKnown(DiskOperations::Kind kind, int fileSystem) {
    if (fileSystem == 2) return kind == DiskOperations::Kind::Format;
    return fileSystem == 3 || fileSystem == 4 || fileSystem == 8;
}

}  // namespace

int DiskOperations::run(const Task& task) {
    if (task.partitions.empty()) return -1;
    if (!isKnown(task.kind, task.fileSystem)) return -2;
    const bool formats = task.kind == Kind::Format;
    for (const std::string& partition : task.partitions) {
        if ((formats ? formatDisk(partition, task.fileSystem) : repairDisk(partition)) != 0) return -3;
        if (!formats) continue;
        const std::lock_guard guard(mutex_);
        ++unprepared_;
        preparedBy_ = quenor::Clock::steady() + LongestPause;
    }
    return 0;
}

DiskOperations::~DiskOperations() {
    {
        const std::lock_guard guard(mutex_);
        waiting_.clear();
    }
    waker_.wake();
    thread_.join();
}

bool DiskOperations::addTask(const Task& task) {
    const std::lock_guard guard(mutex_);
    if (running_ == task || std::find(waiting_.begin(), waiting_.end(), task) != waiting_.end()) return false;
    waiting_.push_back(task);
    // A thread that has found no task left has nothing more to do, so starting the next one doesn't wait for it.
    if (!isWorking_) isWorking_ = thread_.start("NVRDiskHandler", [this] { work(); });
    if (!isWorking_) waiting_.pop_back();
    return isWorking_;
}

bool DiskOperations::removeTask(const std::string& disk) {
    const std::lock_guard guard(mutex_);
    const auto task =
        std::find_if(waiting_.begin(), waiting_.end(), [&](const Task& each) { return each.disk == disk; });
    if (task == waiting_.end()) return false;
    waiting_.erase(task);
    return true;
}

void DiskOperations::preallocateFinishNotify() {
    const std::lock_guard guard(mutex_);
    if (unprepared_ > 0 && --unprepared_ == 0) waker_.wake();
}

bool DiskOperations::isIdle() const {
    const std::lock_guard guard(mutex_);
    return waiting_.empty() && !running_;
}

/// Waits until the next one may begin. False when there is none.
bool DiskOperations::takeTask(Task& task) {
    for (;;) {
        std::int64_t pause = 0;
        {
            const std::lock_guard guard(mutex_);
            isWorking_ = !waiting_.empty();
            if (!isWorking_) return false;
            if (unprepared_ > 0) pause = preparedBy_ - quenor::Clock::steady();
            if (pause <= 0) {
                unprepared_ = 0;
                running_ = task = waiting_.front();
                waiting_.pop_front();
                return true;
            }
        }
        waker_.sleep(pause);
    }
}

void DiskOperations::work() {
    for (Task task; takeTask(task);) {
        const bool formats = task.kind == Kind::Format;
        listener_(task.disk, formats ? 6 : 14);
        const bool done = run(task) == 0;
        listener_(task.disk, formats ? (done ? 18 : 19) : (done ? 21 : 22));
        const std::lock_guard guard(mutex_);
        running_.reset();
    }
}

}  // namespace vexcore
