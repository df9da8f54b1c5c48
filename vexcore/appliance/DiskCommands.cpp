#include "vexcore/appliance/DiskCommands.h"

#include <algorithm>
#include <vector>

#include "base/log/DebugPrinter.h"
#include "base/log/SystemCommand.h"
#include "platform/Mounts.h"
#include "vexcore/disks/StorageLog.h"

namespace vexcore {
namespace {

struct Formatter {
    int fileSystem;
    const char* program;
    std::vector<std::string> arguments;  // the partition stands behind them
};

/// Forced, so that none asks whoever sits at the terminal. They still refuse a mounted partition.
const Formatter formatters[] = {
    {2, "mkdosfs", {}},
    {3, "mkfs.ext2", {"-F", "-T", "largefile"}},
    {4, "mkfs.ext3", {"-F", "-T", "largefile"}},
    {8, "mkfs.ext4", {"-F", "-T", "largefile", "-O", "^has_journal,flex_bg", "-G", "64"}},
};

/// Whether a text can be nothing but a name or a path: no option, and no way out of a folder.
bool isPlain(const std::string& text) {
    const bool isClean = std::all_of(text.begin(), text.end(), [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '/' || c == '_' ||
               c == '.' || c == '-';
    });
    return isClean && !text.empty() && text[0] != '-' && text.find("..") == std::string::npos;
}

bool isPartition(const std::string& path) { return isPlain(path) && path.starts_with("/dev/"); }

bool isFree(const std::string& partition) {
    if (isPartition(partition) && quenor::isUnusedDisk(partition)) return true;
    quenor::DebugPrinter::print(1, "%s is in use or no disk\n", partition.c_str());
    return false;
}

}  // namespace

int formatDisk(const std::string& partition, int fileSystem) {
    const auto* formatter = std::find_if(std::begin(formatters), std::end(formatters),
                                         [&](const Formatter& each) { return each.fileSystem == fileSystem; });
    if (formatter == std::end(formatters) || !isFree(partition)) return -1;
    std::vector<std::string> arguments = formatter->arguments;
    arguments.push_back(partition);
    const int result = quenor::runSystemCommand(formatter->program, arguments);
    DirectoryLog.write("", "format disk(" + partition + ") finish(" + std::to_string(result) + ")");
    return result;
}

int repairDisk(const std::string& partition) {
    if (!isFree(partition)) return -1;
    const int result = quenor::runSystemCommand("/bin/fsck.sh", {"ext2", partition, "20"});
    const std::string outcome = result == 0 ? " success" : " failed(" + std::to_string(result) + ")";
    DirectoryLog.write("", "repairDisk:" + partition + outcome);
    return result;
}

int tuneDisk(const std::string& partition) {
    if (!isPartition(partition)) return -1;
    return quenor::runSystemCommand("tune2fs", {"-c", "-1", "-i", "0", partition});
}

int mountDisk(const std::string& partition, const std::string& name) {
    if (!isPlain(name) || !isFree(partition)) return -1;
    return quenor::runSystemCommand("/bin/mount_ntfs.sh", {partition, name});
}

}  // namespace vexcore
