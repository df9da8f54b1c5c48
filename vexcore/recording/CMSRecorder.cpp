#include "vexcore/CMSRecorder.h"

#include "platform/Clock.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/recording/RecordedCamera.h"

namespace vexcore {
namespace {

template <class Frame>
int take(RecordedCamera* camera, const Frame* frame) {
    if (camera == nullptr || camera->isClosed()) return -1;
    if (frame != nullptr) camera->push(*frame);
    return 0;
}

}  // namespace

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

int CMSRecorder::consume(AVData* frame) { return take(camera_.lock().get(), frame); }
int CMSRecorder::consumeEx(const AVDataEX* frame) { return take(camera_.lock().get(), frame); }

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
