#include "vexcore/RemoteAVManager.h"

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/RemoteCamera.h"
#include "vexcore/VideoEncodeQuality.h"
#include "vexcore/live/AVSession.h"

namespace vexcore {
namespace {

constexpr std::int64_t longestSilence = 3 * quenor::Second;

DeviceInfoEx extend(const DeviceInfo& device) {
    DeviceInfoEx extended;
    extended = device;
    return extended;
}

/// The camera counts in signed numbers.
int get(RemoteCamera& camera, int (RemoteCamera::*getter)(int&), unsigned& value) {
    int told = 0;
    const int result = (camera.*getter)(told);
    if (result == 0) value = static_cast<unsigned>(told);
    return result;
}

}  // namespace

struct RemoteAVManager::Session : AVSession {
    Session(const DeviceInfoEx& device, int cameraId)
        : AVSession(device, cameraId, longestSilence), camera(device, cameraId) {}

    RemoteCamera camera;
    std::atomic<bool> readsTS{false};

    void allow(bool on) override { camera.allow(on); }
    int openCamera() override { return camera.open(); }
    void closeCamera() override { camera.close(); }
    int turnAudio(bool on) override { return on ? camera.startAudio() : camera.stopAudio(); }
    int read(AVFrameData& frame) override {
        const int result = camera.readEx(frame, readsTS);
        if (result == 0 && frame.getStreamFormat() == AVFrameData::TransportStream) {
            frame.setTimeStamp(quenor::Clock::localWall());  // it has none of its own
        }
        return result;
    }
};

RemoteAVManager::RemoteAVManager(const DeviceInfo& device, int cameraId, int transferProtocol,
                                 const VideoEncodeQuality& quality)
    : RemoteAVManager(extend(device), cameraId, transferProtocol, quality) {}
RemoteAVManager::RemoteAVManager(const DeviceInfoEx& device, int cameraId, int transferProtocol,
                                 const VideoEncodeQuality& quality)
    : session_(std::make_shared<Session>(device, cameraId)) {
    RemoteCamera& camera = session_->camera;
    camera.setTransferProtocol(transferProtocol);
    camera.setDefaultImageFormatId(quality.getImageFormatId());
    camera.setDefaultFrameRate(static_cast<int>(quality.getFrameRate()));
    camera.setDefaultBitRate(quality.getBitRateType(), quality.getBitRate());
    camera.setDefaultQuality(quality.getQuality());
    camera.setDefaultIFrameInterval(quality.getIFrameInterval());
}
RemoteAVManager::~RemoteAVManager() { close(); }

void RemoteAVManager::setNotifyWindow(unsigned window, unsigned messageId, const void* parameter) {
    session_->setNotifyWindow(window, messageId, parameter);
}
void RemoteAVManager::setTryConnectCount(unsigned count) { session_->setTryConnectCount(count); }
void RemoteAVManager::setAutoConnectFlag(bool on) { session_->setAutoConnectFlag(on); }
void RemoteAVManager::setReadTSFlag(bool on) { session_->readsTS = on; }
void RemoteAVManager::setRecordFlag(bool) {}

int RemoteAVManager::open() { return session_->start("RemoteAVSession"); }
void RemoteAVManager::close() { session_->stop(); }

int RemoteAVManager::startAudio() {
    session_->sound.want(true);
    return 0;
}
int RemoteAVManager::stopAudio() {
    session_->sound.want(false);
    return 0;
}

int RemoteAVManager::addConsumer(IAVConsumer* consumer) { return session_->consumers.add(consumer); }
IAVConsumer* RemoteAVManager::findConsumer(int id) { return session_->consumers.find(id); }
IAVConsumer* RemoteAVManager::removeConsumer(int id) { return session_->consumers.remove(id); }
void RemoteAVManager::clearConsumer() { session_->consumers.clear(); }

int RemoteAVManager::getVideoInfo(VideoInfo& info) { return session_->camera.getVideoInfo(info); }
int RemoteAVManager::getVideoSystem(int& system) { return session_->camera.getVideoSystem(system); }
int RemoteAVManager::setCurrentFrameRate(unsigned rate) {
    return session_->camera.setCurrentFrameRate(static_cast<int>(rate));
}
int RemoteAVManager::getCurrentFrameRate(unsigned& rate) {
    return get(session_->camera, &RemoteCamera::getCurrentFrameRate, rate);
}
int RemoteAVManager::setCurrentImageFormatId(unsigned id) {
    return session_->camera.setCurrentImageFormatId(static_cast<int>(id));
}
int RemoteAVManager::getCurrentImageFormatId(unsigned& id) {
    return get(session_->camera, &RemoteCamera::getCurrentImageFormatId, id);
}
int RemoteAVManager::setCurrentConfirmBitRate(unsigned type, unsigned rate) {
    return session_->camera.setCurrentConfirmBitRate(static_cast<int>(type), static_cast<int>(rate));
}
int RemoteAVManager::getCurrentConfirmBitRate(unsigned& type, unsigned& rate) {
    int toldType = 0, toldRate = 0;
    const int result = session_->camera.getCurrentConfirmBitRate(toldType, toldRate);
    if (result != 0) return result;
    type = static_cast<unsigned>(toldType);
    rate = static_cast<unsigned>(toldRate);
    return 0;
}
int RemoteAVManager::setCurrentQuant(unsigned quant) {
    return session_->camera.setCurrentQuant(static_cast<int>(quant));
}
int RemoteAVManager::getCurrentQuant(unsigned& quant) {
    return get(session_->camera, &RemoteCamera::getCurrentQuant, quant);
}
int RemoteAVManager::setCurrentQuality(unsigned quality) {
    return session_->camera.setCurrentQuality(static_cast<int>(quality));
}
int RemoteAVManager::getCurrentQuality(unsigned& quality) {
    return get(session_->camera, &RemoteCamera::getCurrentQuality, quality);
}
int RemoteAVManager::setCurrentIFrameInterval(unsigned interval) {
    return session_->camera.setCurrentIFrameInterval(static_cast<int>(interval));
}
int RemoteAVManager::getCurrentIFrameInterval(unsigned& interval) {
    return get(session_->camera, &RemoteCamera::getCurrentIFrameInterval, interval);
}
int RemoteAVManager::getCurrentBitRate() { return session_->ofPicture(&AVDescription::getBitRate); }

}  // namespace vexcore
