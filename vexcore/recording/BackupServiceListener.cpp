#include "vexcore/recording/BackupServiceListener.h"

#include <algorithm>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

constexpr std::int64_t ShortestBackup = 120 * quenor::Second;
constexpr std::int64_t Settling = 5 * quenor::Second;  // until what waited for the last disk is stored on the next one

}  // namespace

BackupServiceListener::BackupServiceListener(RecordDirectories& directories, BackupServiceManager& services,
                                             Recordings recordings)
    : directories_(directories),
      services_(services),
      recordings_(std::move(recordings)),
      thread_(
          [this] {
              turn(quenor::Clock::steady());
              return 0;
          },
          "BackupServiceListenerThread") {
    thread_.setIdleTurns(1);
}

bool BackupServiceListener::follow(const std::vector<DirectorySettings>& disks) {
    const std::lock_guard guard(mutex_);
    std::vector<Place> old;
    old.swap(places_);
    bool hasBackup = false;
    for (const DirectorySettings& disk : disks) {
        if (!disk.takesRecordings()) continue;
        const auto known =
            std::find_if(old.begin(), old.end(), [&](const Place& place) { return place.diskName == disk.diskName; });
        const bool isBackup = disk.isForBackups();
        // Until a disk has said how it is, cameras stay where they are.
        places_.push_back({disk.diskName, disk.group, isBackup, known == old.end() ? !isBackup : known->isUsable});
        hasBackup |= isBackup;
    }
    return hasBackup;
}

int BackupServiceListener::onAlarm(const AlarmInfoEx& alarm) {
    if (alarm.getMajorType() != RecorderAlarm::OfCamera || alarm.getMinorType() != RecorderAlarm::PicturesLost)
        return 0;
    const std::lock_guard guard(mutex_);
    const bool hasBackup =
        std::any_of(places_.begin(), places_.end(), [](const Place& place) { return place.isBackup; });
    if (hasBackup) late_.insert({alarm.getDeviceId(), std::atoi(alarm.getSourceId())});
    return 0;
}

void BackupServiceListener::onDisk(const StorageListener::DiskAlarm& alarm) {
    // How full a disk is as a whole is told also of one that has failed.
    if (alarm.attribute == StorageListener::AnyAttribute) return;
    const bool works = alarm.code == RecorderAlarm::DiskWorks || alarm.code == RecorderAlarm::DiskFull;
    if (!works && alarm.code != RecorderAlarm::DiskFailed && alarm.code != RecorderAlarm::ServerFailed) return;
    const std::lock_guard guard(mutex_);
    for (Place& place : places_) {
        if (place.diskName != alarm.diskName) continue;
        if (works) news_.insert(place.group);
        place.isUsable = works;
    }
}

void BackupServiceListener::turn(std::int64_t now) {
    std::map<int, Group> groups;
    std::set<CameraName> late;
    {
        const std::lock_guard guard(mutex_);
        for (const Place& place : places_) {
            Group& group = groups[place.group];
            (place.isBackup ? group.hasBackup : group.hasOrdinary) |= place.isUsable;
            group.hasNews = news_.contains(place.group);
        }
        news_.clear();
        late.swap(late_);
    }
    for (const auto& [number, group] : groups) {
        for (const SourcePolicy& policy : directories_.policies(number)) {
            if (!recordings_.isRecorded(policy.source)) continue;
            const CameraName name{policy.source.deviceId, policy.source.camera};
            follow(cameras_[name], policy.source, group, late.contains(name), now);
        }
    }
}

void BackupServiceListener::follow(Camera& camera, const RecordSource& source, const Group& group, bool isLate,
                                   std::int64_t now) {
    if (group.hasNews) camera.isHome = false;
    // Pictures that the backup disk refuses, being full or slow too, are no reason to stay there.
    const bool isTooSlow = isLate && now - camera.since >= Settling;
    if (!camera.isAway && group.hasBackup && (isTooSlow || !group.hasOrdinary)) {
        services_.stopBackup(source);
        camera = {true, false, now};
    } else if (camera.isAway && group.hasOrdinary && (!group.hasBackup || now - camera.since >= ShortestBackup)) {
        camera = {false, false, now};
    }
    recordings_.recordToBackup(source, camera.isAway);
    if (camera.isAway || camera.isHome || !group.hasOrdinary || !group.hasBackup) return;
    camera.isHome = services_.startBackup(source) == 0;
}

}  // namespace vexcore
