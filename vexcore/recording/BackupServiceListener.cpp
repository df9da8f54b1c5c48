#include "vexcore/recording/BackupServiceListener.h"

#include <algorithm>
#include <cstdlib>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

using Condition = RecordDirectory::Condition;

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

int BackupServiceListener::onAlarm(const AlarmInfoEx& alarm) {
    if (alarm.getMajorType() != RecorderAlarm::OfCamera || alarm.getMinorType() != RecorderAlarm::PicturesLost)
        return 0;
    const std::lock_guard guard(mutex_);
    refusals_.late.insert({alarm.getDeviceId(), std::atoi(alarm.getSourceId())});
    return 0;
}

void BackupServiceListener::onNoRoom(const RecordSource& source) {
    const std::lock_guard guard(mutex_);
    refusals_.withoutRoom.insert({source.deviceId, source.camera});
}

void BackupServiceListener::Place::add(const RecordDirectory& directory) {
    const Condition condition = directory.condition();
    isBeginning |= condition == Condition::Unknown;
    if (condition == Condition::Unknown || condition == Condition::Failed) return;
    best = std::max(best, condition);
    hasRoom |= directory.hasRoom();
}

/// How the disks are now, by their groups.
std::map<int, BackupServiceListener::Group> BackupServiceListener::look() {
    std::map<int, Group> groups;
    std::set<std::string> backups;
    for (const auto& directory : directories_.directories()) {
        const DirectorySettings settings = directory->settings();
        Group& group = groups[settings.group];
        (settings.isForBackups() ? group.backup : group.ordinary).add(*directory);
        if (!settings.isForBackups() || !directory->isUsableNow()) continue;
        backups.insert(settings.root);
        group.hasNews |= !backups_.contains(settings.root);
    }
    backups_ = std::move(backups);
    return groups;
}

void BackupServiceListener::turn(std::int64_t now) {
    Refusals refusals;
    {
        const std::lock_guard guard(mutex_);
        std::swap(refusals, refusals_);
    }
    for (const auto& [number, group] : look()) {
        for (const SourcePolicy& policy : directories_.policies(number)) {
            if (!recordings_.isRecorded(policy.source)) continue;
            const CameraName name{policy.source.deviceId, policy.source.camera};
            follow(cameras_[name],
                   {policy, group, refusals.late.contains(name), refusals.withoutRoom.contains(name), now});
        }
    }
}

bool BackupServiceListener::leaves(const Camera& camera, const Moment& moment) {
    const auto& [ordinary, backup, hasNews] = moment.group;
    const bool mayHaveRoom = backup.hasRoom || moment.now - camera.refused >= ShortestBackup;
    // Until a disk has said how it is, cameras stay where they are.
    if (backup.best > ordinary.best && !ordinary.isBeginning) return mayHaveRoom || ordinary.best == Condition::Failed;
    if (backup.best != Condition::Good || !mayHaveRoom) return false;
    // Pictures that the backup disk refuses, being full or slow too, are no reason to stay there.
    const bool isTooSlow = moment.isLate && moment.now - camera.since >= Settling;
    return isTooSlow || (moment.lacksRoom && backup.hasRoomFor(moment.policy));
}

/// Whether the backup disk has no room for the camera, so that it loses nothing by another try at home.
bool BackupServiceListener::isRefused(const Camera& camera, const Moment& moment) {
    return moment.lacksRoom && moment.now - camera.since >= Settling;
}

bool BackupServiceListener::returns(const Camera& camera, const Moment& moment) {
    const auto& [ordinary, backup, hasNews] = moment.group;
    if (ordinary.best == Condition::Failed) return false;
    if (backup.best == Condition::Failed) return true;
    if (!ordinary.hasRoomFor(moment.policy)) return false;
    if (isRefused(camera, moment)) return true;  // slow disks are better than none
    const std::int64_t away = moment.now - camera.since;
    return ordinary.best >= backup.best && away >= (ordinary.hasRoom ? ShortestBackup : camera.stay);
}

/// A disk full of what has to stay refuses the camera again as soon as it is home.
std::int64_t BackupServiceListener::stayOf(const Camera& camera, const Moment& moment) {
    const bool wasVain = moment.lacksRoom && moment.now - camera.since < ShortestBackup;
    return wasVain ? std::clamp(2 * camera.stay, ShortestBackup, LongestVain) : ShortestBackup;
}

void BackupServiceListener::follow(Camera& camera, const Moment& moment) {
    const auto& [ordinary, backup, hasNews] = moment.group;
    const RecordSource& source = moment.policy.source;
    if (hasNews) camera.isHome = false;
    if (!camera.isAway && leaves(camera, moment)) {
        services_.stopBackup(source);
        camera = {true, false, moment.now, stayOf(camera, moment), camera.refused};
    } else if (camera.isAway && returns(camera, moment)) {
        camera = {false, false, moment.now, camera.stay, isRefused(camera, moment) ? moment.now : camera.refused};
    }
    recordings_.recordToBackup(source, camera.isAway);
    const bool canCopy = ordinary.best != Condition::Failed && backup.best != Condition::Failed;
    if (!camera.isAway && !camera.isHome && canCopy) camera.isHome = services_.startBackup(source) == 0;
}

}  // namespace vexcore
