#include "vexcore/storage/RecordConversion.h"

#include "vexcore/disks/DiskMaker.h"

namespace vexcore {
namespace {

constexpr std::int64_t MiB = 1 << 20;

}  // namespace

bool toSettings(const RecordDirInfo& info, DirectorySettings& settings) {
    settings.kind = static_cast<DiskKind>(info.getDiskType());
    settings.diskName = info.getDiskName();
    settings.root = findRoot(settings.kind, settings.diskName);
    settings.group = info.getGroupId();
    settings.attribute = info.getAttribute();
    settings.isEnabled = info.getEnableFlag();
    settings.usableSpace = info.getUsableSpace() * MiB;
    settings.fileSize = (settings.kind == DiskKind::Card ? 64 : 128) * MiB;
    settings.alarmThreshold = info.getAlarmThreshold();
    return !settings.root.empty();
}

}  // namespace vexcore
