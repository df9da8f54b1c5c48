#include "vexcore/RemoteAVManager2.h"

#include "vexcore/RemoteCamera2.h"
#include "vexcore/Results.h"
#include "vexcore/live/AVSession.h"
#include "vexcore/protocol/Timeouts.h"

namespace vexcore {

struct RemoteAVManager2::Session : AVSession {
    Session(const DeviceInfoEx& device, int cameraId, int streamId)
        : AVSession(device, cameraId, Timeouts::stream * 1000LL), camera(device, cameraId, streamId) {}

    RemoteCamera2 camera;

    void allow(bool on) override { camera.allow(on); }
    int openCamera() override { return camera.open(); }
    void closeCamera() override { camera.close(); }
    int read(AVFrameData& frame) override { return camera.readEx(frame, false, true); }
    int turnAudio(bool on) override { return on ? camera.startAudio() : camera.stopAudio(); }
};

RemoteAVManager2::RemoteAVManager2(const DeviceInfoEx& device, int cameraId, int streamId, int /*transferProtocol*/)
    : session_(std::make_shared<Session>(device, cameraId, streamId)) {}
RemoteAVManager2::~RemoteAVManager2() { close(); }

void RemoteAVManager2::setNotifyWindow(unsigned window, unsigned messageId, const void* parameter) {
    session_->setNotifyWindow(window, messageId, parameter);
}
void RemoteAVManager2::setMessageListener(IMessageListener* listener) { session_->messages.set(listener); }
void RemoteAVManager2::setTryConnectCount(unsigned count) { session_->setTryConnectCount(count); }
void RemoteAVManager2::setAutoConnectFlag(bool on) { session_->setAutoConnectFlag(on); }

int RemoteAVManager2::open() { return session_->start("RemoteAVSession2"); }
void RemoteAVManager2::close() { session_->stop(); }

int RemoteAVManager2::startAudio() {
    const int result = session_->camera.startAudio();  // here, so that pictures go on while the device is asked
    const bool wasRefused = result != 0 && result != Result::NotOpen;
    session_->sound.want(true, wasRefused);
    return wasRefused ? result : 0;
}
int RemoteAVManager2::stopAudio() {
    session_->camera.stopAudio();
    session_->sound.want(false);
    return 0;
}

int RemoteAVManager2::setCurrentStreamId(int streamId) {
    const int result = session_->camera.setCurrentStreamId(streamId);
    if (result == 0) session_->camera.setDefaultStreamId(streamId);  // for when it connects again
    return result;
}
int RemoteAVManager2::getCurrentStreamId(int& streamId) { return session_->camera.getCurrentStreamId(streamId); }

int RemoteAVManager2::getPictureSize(int& width, int& height) {
    width = session_->ofPicture(&AVDescription::getImageWidth);
    height = session_->ofPicture(&AVDescription::getImageHeight);
    return 0;
}
int RemoteAVManager2::getCurrentBitRate() { return session_->ofPicture(&AVDescription::getBitRate); }
int RemoteAVManager2::getCurrentFrameRate(int& rate) {
    rate = session_->ofPicture(&AVDescription::getFrameRate);
    return 0;
}
int RemoteAVManager2::getCurrentEncodeType(int& type) {
    type = session_->ofPicture(&AVDescription::getEncoderType);
    return 0;
}
int RemoteAVManager2::getErrorNo() { return session_->getErrorNo(); }

int RemoteAVManager2::addConsumer(IAVConsumer* consumer) { return session_->consumers.add(consumer); }
IAVConsumer* RemoteAVManager2::findConsumer(int id) { return session_->consumers.find(id); }
IAVConsumer* RemoteAVManager2::removeConsumer(int id) { return session_->consumers.remove(id); }
void RemoteAVManager2::clearConsumer() { session_->consumers.clear(); }

}  // namespace vexcore
