#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "platform/Thread.h"
#include "platform/ThreadWaker.h"

namespace vexcore {

/// Formats and repairs disks of this computer, one after the other, by the programs of DiskCommands.h. A disk that is
/// in use is left alone. After formatting, the next task waits for the recorder to prepare the new partitions, which
/// keeps the disks busy. For the program of a recorder whose user formats disks, which would add the tasks; nothing
/// here does.
class DiskOperations {
public:
    enum class Kind { Format = 16, Repair = 20 };
    struct Task {
        Kind kind = Kind::Format;
        int fileSystem = 0;                   // 3 ext2, 4 ext3, 8 ext4, and 2 FAT, which can't be repaired
        std::string disk;                     // as the listener knows it
        std::vector<std::string> partitions;  // "/dev/sda1"
        bool operator==(const Task&) const = default;
    };
    /// Gets the disk and 6 when its formatting begins, 18 when it is done or 19 when it failed; 14, 21 and 22 for a
    /// repair. Called from another thread.
    using Listener = std::function<void(const std::string& disk, int code)>;

    explicit DiskOperations(Listener listener) : listener_(std::move(listener)) {}
    /// Waits for the operation that runs; the others are forgotten.
    ~DiskOperations();

    /// False for a task that waits or runs already.
    bool addTask(const Task& task);
    /// Forgets the first task for a disk that waits. False when none does: one that runs goes on.
    bool removeTask(const std::string& disk);
    /// Tells that a partition that was formatted is prepared. The next task begins when all are, or after two minutes.
    void preallocateFinishNotify();

    bool isIdle() const;

    /// Does it at once: 0, or -1 without a partition, -2 for another file system, -3 when a partition is in use or its
    /// program failed; those behind it are left alone then.
    int run(const Task& task);

private:
    void work();
    bool takeTask(Task& task);

    const Listener listener_;
    mutable std::mutex mutex_;
    std::deque<Task> waiting_;
    std::optional<Task> running_;
    bool isWorking_ = false;  // the thread has more to do
    int unprepared_ = 0;      // partitions that were formatted
    std::int64_t preparedBy_ = 0;
    quenor::ThreadWaker waker_;
    quenor::Thread thread_;
};

}  // namespace vexcore
