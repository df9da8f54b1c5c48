#include "vexcore/recording/BackupServiceListener.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

constexpr std::int64_t ShortestBackup = 120 * quenor::Second;
constexpr int BackupAttribute = 4;

/// "group:attribute".
bool readPlace(std::string_view text, int& group, int& attribute) {
    const char* const end = text.data() + text.size();
    const auto first = std::from_chars(text.data(), end, group);
    if (first.ec != std::errc() || first.ptr == end || *first.ptr != ':') return false;
    const auto second = std::from_chars(first.ptr + 1, end, attribute);
    return second.ec == std::errc() && second.ptr == end;
}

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
    if (alarm.getMajorType() == RecorderAlarm::OfDisk) onDiskAlarm(alarm);
    if (alarm.getMajorType() == RecorderAlarm::OfCamera) onQueueAlarm(alarm);
    return 0;
}

bool BackupServiceListener::hasUsable(int group, bool isBackup) const {
    return std::any_of(places_.begin(), places_.end(), [&](const Place& place) {
        return place.group == group && place.isBackup == isBackup && place.isUsable;
    });
}

/// A camera's queue was full: its disk is too slow, or gone.
void BackupServiceListener::onQueueAlarm(const AlarmInfoEx& alarm) {
    if (std::string_view(alarm.getSourceName()) != "TSFrameQueueAlarm") return;
    const RecordSource source{alarm.getDeviceId(), alarm.getDeviceIP(), std::atoi(alarm.getSourceId())};
    const auto group = directories_.groupOf(source);
    const std::lock_guard guard(mutex_);
    if (group && hasUsable(*group, true)) arrived_.push_back({source, *group});
}

void BackupServiceListener::onDiskAlarm(const AlarmInfoEx& alarm) {
    const int type = alarm.getMinorType();
    int group = 0, attribute = 0;
    if ((type != 1 && type != 2 && type != 3 && type != 5) || !readPlace(alarm.getSourceId(), group, attribute)) return;
    const Place fresh{alarm.getDescription(), group, attribute == BackupAttribute, type == 1};
    if (!note(fresh)) return;
    std::vector<Camera> cameras;
    for (const SourcePolicy& policy : directories_.policies(group)) {
        if (recordings_.isRecorded(policy.source)) cameras.push_back({policy.source, group});
    }
    const std::lock_guard guard(mutex_);
    arrived_.insert(arrived_.end(), cameras.begin(), cameras.end());
}

/// True when only the backup disk is left to the group.
bool BackupServiceListener::note(const Place& fresh) {
    const std::lock_guard guard(mutex_);
    const auto known = std::find_if(places_.begin(), places_.end(),
                                    [&](const Place& place) { return place.diskName == fresh.diskName; });
    if (known != places_.end())
        *known = fresh;
    else
        places_.push_back(fresh);
    const bool hasOrdinary = hasUsable(fresh.group, false);
    if (fresh.isBackup && fresh.isUsable && hasOrdinary) groupsToCopy_.push_back(fresh.group);
    return fresh.isBackup == fresh.isUsable && !hasOrdinary && hasUsable(fresh.group, true);
}

void BackupServiceListener::turn(std::int64_t now) {
    std::vector<Camera> arrived;
    std::vector<int> groups;
    {
        const std::lock_guard guard(mutex_);
        arrived.swap(arrived_);
        groups.swap(groupsToCopy_);
    }
    const auto find = [this](const RecordSource& source) {
        return std::find_if(cameras_.begin(), cameras_.end(),
                            [&](const Camera& camera) { return camera.source.isSameCamera(source); });
    };
    for (Camera& camera : arrived) {
        camera.since = now;
        const auto known = find(camera.source);
        if (known == cameras_.end())
            cameras_.push_back(camera);
        else
            std::tie(known->state, known->since) = std::pair(State::Ready, now);
    }
    std::erase_if(cameras_, [&](Camera& camera) { return advance(camera, now); });
    for (const int group : groups) {
        for (const SourcePolicy& policy : directories_.policies(group)) {
            if (find(policy.source) == cameras_.end()) services_.startBackup(policy.source);
        }
    }
}

/// True when nothing is left to do for the camera.
bool BackupServiceListener::advance(Camera& camera, std::int64_t now) {
    const auto usable = [&](bool isBackup) {
        const std::lock_guard guard(mutex_);
        return hasUsable(camera.group, isBackup);
    };
    switch (camera.state) {
        case State::Ready:
            camera.state = State::Recording;
            recordings_.recordToBackup(camera.source, true);
            services_.stopBackup(camera.source);
            return false;
        case State::Recording:
            if ((now - camera.since < ShortestBackup && usable(true)) || !usable(false)) return false;
            camera.state = State::Stopped;
            recordings_.recordToBackup(camera.source, false);
            return false;
        default:
            if (!recordings_.isRecorded(camera.source)) return false;
            if (usable(true)) services_.startBackup(camera.source);
            return true;
    }
}

}  // namespace vexcore
