#include "vexcore/CMSRecorder.h"

#include "platform/Clock.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/recording/RecordedCamera.h"

namespace vexcore {

CMSRecorder::CMSRecorder() = default;
CMSRecorder::~CMSRecorder() = default;

int CMSRecorder::write(const AVFrameData* frame) {
    const auto camera = camera_.lock();
    if (camera == nullptr || frame == nullptr) return -1;
    AVData data;
    data.setDescription(*frame);
    data.setData(frame->getData(), frame->getDataLen());
    if (frame->getStreamFormat() == AVFrameData::TransportStream) data.setTimeStamp(quenor::Clock::localWall());
    return camera->push(data);
}

int CMSRecorder::consume(AVData* frame) { return take(frame); }
int CMSRecorder::consumeEx(const AVDataEX* frame) { return take(frame); }

template <class Frame>
int CMSRecorder::take(const Frame* frame) {
    const auto camera = camera_.lock();
    if (camera == nullptr || camera->isClosed()) return -1;
    if (frame != nullptr) camera->push(*frame);
    return 0;
}

void CMSRecorder::setConnection(int code) {
    if (const auto camera = camera_.lock()) camera->setConnection(code);
}

bool CMSRecorder::wantsAudio() const {
    const auto camera = camera_.lock();
    return camera != nullptr && camera->wantsAudio();
}

void CMSRecorder::setOtherDevice(const std::string& id) {
    if (const auto camera = camera_.lock()) camera->setOtherDevice(id);
}

}  // namespace vexcore
