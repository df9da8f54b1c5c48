#include "vexcore/recording/AVConsumerManager.h"

#include <algorithm>

#include "platform/TimeUnits.h"
#include "vexcore/archive/RecordConversion.h"

namespace vexcore {

void AVConsumerManager::setDataResourceManager(IDataResourceManager* manager) {
    manager_.set(nullptr);
    ++managers_;
    if (manager == nullptr) return;
    manager->setRecordServiceListenerManager(this);
    manager->setRecordStateListenerHandler(this);
    manager_.set(manager);
    thread_.start();
    wake();
}

void AVConsumerManager::release() {
    isReleased_ = true;
    wake();
}

/// Each call by itself: whoever takes the manager away waits for no more than one, and may do it from within one.
template <class Call>
void AVConsumerManager::call(Call call) {
    manager_.call([&](IDataResourceManager& manager) {
        if (managers_ == known_ && !thread_.isStopping()) call(manager);
    });
}

std::int64_t AVConsumerManager::work() {
    const int present = managers_;
    if (std::exchange(known_, present) != present) sources_.clear();
    const bool isReleased = isReleased_.exchange(false);  // asked first: then the old cameras have gone
    const Cameras cameras = getCameras_();
    removeGone(cameras);
    if (isReleased) call([](IDataResourceManager& manager) { manager.release(); });
    addNew(cameras);
    bool isDone = true;
    for (Source& source : sources_) isDone = follow(source) && isDone;
    return isDone ? quenor::SleeperThread::Long : quenor::Second;
}

void AVConsumerManager::removeGone(const Cameras& present) {
    const std::size_t before = sources_.size();
    for (auto source = sources_.begin(); source != sources_.end();) {  // each by itself, as memory may run out
        if (std::find(present.begin(), present.end(), source->camera) != present.end()) {
            ++source;
            continue;
        }
        const RecordInfo& camera = source->camera->info();
        if (source->hasVideo) call([&](IDataResourceManager& manager) { manager.stopVideo(camera); });
        source->hasVideo = false;
        call([&](IDataResourceManager& manager) { manager.removeSource(camera); });
        source = sources_.erase(source);
    }
    if (sources_.size() < before && present.empty())
        call([](IDataResourceManager& manager) { manager.clearSources(); });
}

void AVConsumerManager::addNew(const Cameras& present) {
    for (const auto& camera : present) {
        const auto isThis = [&](const Source& source) { return source.camera == camera; };
        if (camera->getDemand().number == 0 || std::any_of(sources_.begin(), sources_.end(), isThis)) continue;
        Source source;
        source.camera = camera;
        source.recorder = std::make_shared<CMSRecorder>();
        source.recorder->camera_ = camera;
        sources_.push_back(std::move(source));
    }
}

/// False when it has to be tried again. What the application hears is noted afterwards, as memory may run out.
bool AVConsumerManager::follow(Source& source) {
    using Manager = IDataResourceManager;
    const RecordInfo& camera = source.camera->info();
    const RecordedCamera::Demand wanted = source.camera->getDemand();
    const std::string address = wanted.device.getDeviceIP();
    bool isDone = false;
    if (source.demand != wanted.number) {
        call([&](Manager& manager) {
            isDone = manager.startCapture(camera, wanted.device, wanted.streamId, source.recorder);
        });
        if (!isDone) return false;
        source.demand = wanted.number;
        source.address = address;
    }
    if (source.address != address) call([&](Manager& manager) { manager.updateDeviceAddress(camera, wanted.device); });
    source.address = address;
    if (source.isAwaited != wanted.isAwaited) {
        call([&](Manager& manager) {
            wanted.isAwaited ? manager.openAlarmRecord(camera) : manager.closeAlarmRecord(camera);
        });
    }
    source.isAwaited = wanted.isAwaited;

    const bool needsVideo = wanted.isRecorded || wanted.isAwaited;
    if (needsVideo && !source.hasVideo) {
        isDone = false;
        call([&](Manager& manager) { isDone = manager.startVideo(camera) == 0; });
        if (!isDone) return false;
    }
    if (!needsVideo && source.hasVideo) call([&](Manager& manager) { manager.stopVideo(camera); });
    source.hasVideo = needsVideo;
    source.hasAudio = source.hasAudio && needsVideo;
    const bool needsAudio = needsVideo && source.camera->wantsAudio();
    if (source.hasAudio != needsAudio)
        call([&](Manager& manager) { needsAudio ? manager.startAudio(camera) : manager.stopAudio(camera); });
    source.hasAudio = needsAudio;
    if (!source.isRecorded && wanted.isRecorded)
        call([&](Manager& manager) { manager.setAVRecorderParam(camera, wanted.streamId); });
    source.isRecorded = wanted.isRecorded;
    return true;
}

int AVConsumerManager::getSourceState(const RecordedCamera& camera) {
    int state = 0;
    if (camera.getDemand().number != 0)
        manager_.call([&](IDataResourceManager& manager) { state = manager.getSourceState(camera.info()); });
    return state;
}

std::optional<AVConsumerManager::SourceStates> AVConsumerManager::getSourceStateList() {
    std::vector<RecordState> states;
    int result = -1;
    manager_.call([&](IDataResourceManager& manager) { result = manager.getSourceStateList(states); });
    if (result != 0) return std::nullopt;
    SourceStates byCamera;
    for (const RecordState& state : states) byCamera[{state.getDeviceId(), state.getCameraId()}] = state.getState();
    return byCamera;
}

int AVConsumerManager::onAlarm(const AlarmInfoEx& alarm) {
    notices_.postAlarm(alarm);
    return 0;
}

int AVConsumerManager::onRecordState(const char* deviceId, int cameraId, int state) {
    const RecordInfo named(deviceId, "", cameraId);
    for (const auto& camera : getCameras_()) {
        if (isSameCamera(camera->info(), named)) camera->setConnection(state);
    }
    return 0;
}

}  // namespace vexcore
