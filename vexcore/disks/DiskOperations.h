#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "platform/Thread.h"

namespace vexcore {

/// Formats and repairs disks of this computer, one after the other. Each program that it runs has to be named in
/// Settings::systemCommands, and a disk that is in use is left alone. For the program of a recorder whose user formats
/// disks, which would add the tasks; nothing here does.
class DiskOperations {
public:
    enum class Kind { Format = 16, Repair = 20 };
    struct Task {
        Kind kind = Kind::Format;
        int fileSystem = 0;                   // 3 ext2, 4 ext3, 8 ext4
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
    bool add(const Task& task);

    bool isIdle() const;

    /// 0, or -1 without a partition, -2 for another file system, -3 when a partition is in use or its program failed;
    /// those behind it are left alone then.
    static int run(const Task& task);

private:
    void work();

    const Listener listener_;
    mutable std::mutex mutex_;
    std::deque<Task> tasks_;  // the first one runs
    quenor::Thread thread_;
};

}  // namespace vexcore
