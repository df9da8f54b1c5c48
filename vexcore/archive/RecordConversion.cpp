#include "vexcore/archive/RecordConversion.h"

#include "vexcore/disks/DiskMaker.h"

namespace vexcore {
namespace {

constexpr std::int64_t MiB = 1 << 20;

/// None consists of numbers alone, and none has a colon.
bool isHostName(const std::string& text) {
    return !isNumericAddress(text) && text.find(':') == std::string::npos &&
           text.find_first_not_of("0123456789.") != std::string::npos;
}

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

CameraChoice cameraOf(const RecordSource& wanted) {
    CameraChoice camera = wanted.deviceIp.empty() ? CameraChoice::wherever(wanted) : CameraChoice(wanted);
    // Which address it led to when the camera was recorded, no name server knows any more.
    camera.isHost = isHostName(wanted.deviceIp);
    return camera;
}

CameraChoice camerasOf(const RecordSource& wanted) {
    CameraChoice cameras = cameraOf(wanted);
    if (wanted.deviceId.empty()) cameras.deviceId = std::nullopt;
    if (wanted.camera == 0) cameras.camera = std::nullopt;
    return cameras;
}

TimeSpan timeOf(std::int64_t begin, std::int64_t end) { return {begin, end == 0 ? std::nullopt : std::optional(end)}; }

}  // namespace vexcore
