#include "vexcore/recording/RecordedCameras.h"

#include <algorithm>
#include <string>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/archive/RecordConversion.h"
#include "vexcore/archive/StorageParams.h"

namespace vexcore {
namespace {

constexpr std::int64_t BetweenMeasures = 180 * quenor::Second;

RecordInfo infoOf(const RecordSource& source) {
    return {source.deviceId.c_str(), source.deviceIp.c_str(), source.camera};
}

}  // namespace

void RecordedCameras::Listeners::postAlarm(const AlarmInfoEx& alarm) {
    backup.onAlarm(alarm);
    RecordListeners::postAlarm(alarm);
}

RecordedCameras::RecordedCameras()
    : backup(directories, backupServices,
             {[this](const RecordSource& source) { return find(infoOf(source)) != nullptr; },
              [this](const RecordSource& source, bool on) {
                  if (const auto camera = find(infoOf(source))) camera->service().recordToBackup(on);
              }}) {
    directories.setListener(&listeners);
}

RecordedCameras::Cameras RecordedCameras::all() const {
    const std::lock_guard guard(mutex_);
    return cameras_;
}

std::shared_ptr<RecordedCamera> RecordedCameras::find(const RecordInfo& info) const {
    for (const auto& camera : all()) {
        if (isSameCamera(camera->info(), info)) return camera;
    }
    return nullptr;
}

std::shared_ptr<RecordedCamera> RecordedCameras::findOrAdd(const RecordInfo& info) {
    const std::lock_guard guard(mutex_);
    for (const auto& camera : cameras_) {
        if (isSameCamera(camera->info(), info)) return camera;
    }
    const std::size_t memory = queueMemory != 0 ? queueMemory : frameQueueMemorySize(mostCameras);
    return cameras_.emplace_back(std::make_shared<RecordedCamera>(info, directories, threads_, listeners, memory));
}

void RecordedCameras::remove(const std::shared_ptr<RecordedCamera>& camera) {
    const std::lock_guard guard(mutex_);
    std::erase(cameras_, camera);
}

void RecordedCameras::finish() {
    Cameras closed;
    RecordThreads ending;  // a frame on its way may still need one, as its disk hangs, and gets another
    {
        const std::lock_guard guard(mutex_);
        closed.swap(cameras_);
        ending.takeAll(threads_);
    }
    for (const auto& camera : closed) {
        directories.closePolicy(sourceOf(camera->info()));
        camera->close();
    }
}

void RecordedCameras::update(RecordedCamera& camera, const Change& change) {
    // The next change may come sooner now. And when memory runs out, the clock's thread follows what was changed.
    struct Wake {
        ~Wake() { clock.wake(); }
        quenor::SleeperThread& clock;
    } const wake{clock};
    camera.update(change);
}

void RecordedCameras::updateDevice(const char* deviceId, const Change& change) {
    for (const auto& camera : all()) {
        if (deviceId != nullptr && std::string(deviceId) == camera->info().getDeviceId()) update(*camera, change);
    }
}

int RecordedCameras::stateOf(const RecordedCamera& camera) {
    const int connection = consumers.getSourceState(camera);
    return connection != 0 ? connection : camera.state();
}

/// Tells how long nothing changes by itself.
std::int64_t RecordedCameras::followClock() {
    const Cameras present = all();
    std::int64_t next = measure(present);
    for (const auto& camera : present) next = std::min(next, camera->update({}));
    consumers.wake();
    return next;
}

/// How much the cameras send, and whether that is more than somebody allows.
std::int64_t RecordedCameras::measure(const Cameras& present) {
    const std::int64_t now = quenor::Clock::steady(), passed = now - lastMeasure_;
    if (passed < BetweenMeasures) return BetweenMeasures - passed;
    lastMeasure_ = now;
    std::int64_t speed = 0;
    for (const auto& camera : present) speed += camera->measure();
    const int allowed = speedThreshold;
    if (allowed != 0 && speed > allowed) listeners.onSpeed(speed);
    return BetweenMeasures;
}

}  // namespace vexcore
