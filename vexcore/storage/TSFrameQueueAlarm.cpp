#include "vexcore/storage/TSFrameQueueAlarm.h"

#include <string>

namespace vexcore {

bool TSFrameQueueAlarm::check(const AVDescription& frame, int result) {
    if (frame.isVideo() && result == 0) hasRefused_ = false;
    if (!frame.isKeyFrame() || result != NoRoom) return false;
    hasRefused_ = !hasRefused_;
    if (hasRefused_) return false;
    raise();
    return true;
}

void TSFrameQueueAlarm::raise() const {
    if (listener_ == nullptr) return;
    AlarmInfoEx alarm;
    alarm.setMajorType(RecorderAlarm::OfCamera);
    alarm.setMinorType(RecorderAlarm::PicturesLost);
    alarm.setDeviceId(source_.getDeviceId());
    alarm.setDeviceIP(source_.getDeviceIP());
    alarm.setSourceId(std::to_string(source_.getCameraId()).c_str());
    alarm.setSourceName("TSFrameQueueAlarm");
    listener_->onAlarm(alarm);
}

}  // namespace vexcore
