#include "vexcore/disks/DiskOperations.h"

#include <algorithm>

#include "base/log/DebugPrinter.h"
#include "base/log/SystemCommand.h"
#include "platform/Mounts.h"

namespace vexcore {
namespace {

struct Command {
    std::string program;
    std::vector<std::string> arguments;  // the partition stands behind them
};

/// Forced, so that none asks whoever sits at the terminal. They still refuse a mounted partition.
Command formatterOf(int fileSystem) {
    switch (fileSystem) {
        case 3:
            return {"mkfs.ext2", {"-F", "-T", "largefile"}};
        case 4:
            return {"mkfs.ext3", {"-F", "-T", "largefile"}};
        default:
            return {"mkfs.ext4", {"-F", "-T", "largefile", "-O", "^has_journal,flex_bg", "-G", "64"}};
    }
}

bool isPartition(const std::string& path) {
    const bool isClean = std::all_of(path.begin(), path.end(), [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '/' || c == '_' ||
               c == '.' || c == '-';
    });
    return isClean && path.starts_with("/dev/") && path.find("..") == std::string::npos;
}

}  // namespace

int DiskOperations::run(const Task& task) {
    if (task.partitions.empty()) return -1;
    if (task.fileSystem != 3 && task.fileSystem != 4 && task.fileSystem != 8) return -2;
    for (const std::string& partition : task.partitions) {
        if (!isPartition(partition) || !quenor::isUnusedDisk(partition)) {
            quenor::DebugPrinter::print(1, "%s is in use or no disk\n", partition.c_str());
            return -3;
        }
        Command command = formatterOf(task.fileSystem);
        if (task.kind == Kind::Repair) command = {"/bin/fsck.sh", {"ext2"}};
        command.arguments.push_back(partition);
        if (task.kind == Kind::Repair) command.arguments.push_back("20");
        if (quenor::runSystemCommand(command.program, command.arguments) != 0) return -3;
    }
    return 0;
}

DiskOperations::~DiskOperations() {
    {
        const std::lock_guard guard(mutex_);
        if (tasks_.size() > 1) tasks_.resize(1);
    }
    thread_.join();
}

bool DiskOperations::add(const Task& task) {
    const std::lock_guard guard(mutex_);
    if (std::find(tasks_.begin(), tasks_.end(), task) != tasks_.end()) return false;
    tasks_.push_back(task);
    // A thread that finds no task left has nothing more to do, so starting the next one doesn't wait for it.
    if (tasks_.size() > 1 || thread_.start("NVRDiskHandler", [this] { work(); })) return true;
    tasks_.pop_back();
    return false;
}

bool DiskOperations::isIdle() const {
    const std::lock_guard guard(mutex_);
    return tasks_.empty();
}

void DiskOperations::work() {
    for (bool hasMore = true; hasMore;) {
        Task task;
        {
            const std::lock_guard guard(mutex_);
            task = tasks_.front();
        }
        const bool formats = task.kind == Kind::Format;
        listener_(task.disk, formats ? 6 : 14);
        const bool done = run(task) == 0;
        listener_(task.disk, formats ? (done ? 18 : 19) : (done ? 21 : 22));
        const std::lock_guard guard(mutex_);
        tasks_.pop_front();
        hasMore = !tasks_.empty();
    }
}

}  // namespace vexcore
