#include "vexcore/recording/RecordedCamera.h"

#include <utility>

namespace vexcore {

int RecordedCamera::push(const AVData& frame) {
    received_ += frame.getDataLength();
    return service_.push(frame);
}

void RecordedCamera::setConnection(int code) {
    connection_ = code;
    service_.setLost(code != 0);
    notices_.postState(info_, state());
}

void RecordedCamera::setOtherDevice(const std::string& id) {
    if (std::exchange(otherDevice_, id) != id && !id.empty()) service_.tellOtherDevice(id);
}

int RecordedCamera::state() const {
    const int connection = connection_;
    return connection != 0 ? connection : service_.getState();
}

std::int64_t RecordedCamera::update(const std::function<void(RecordReasons&)>& change) {
    const std::lock_guard guard(mutex_);
    if (change && !isClosed_) change(reasons_);
    const int before = reasons_.secondsBefore();
    if (before != secondsBefore_) service_.setSecondsBefore(secondsBefore_ = before);
    const RecordReasons::Present present = reasons_.at(RecordMoment::now());
    if (present.reasons != followed_ || present.isLocked != isLocked_) {
        followed_ = present.reasons;
        isLocked_ = present.isLocked;
        service_.setReasons(followed_, isLocked_);
    }
    return present.nextChange;
}

bool RecordedCamera::isRecording() const {
    const std::lock_guard guard(mutex_);
    return !followed_.empty();
}

void RecordedCamera::close() {
    update([this](RecordReasons& reasons) {
        reasons = {};
        isClosed_ = true;
    });
}

}  // namespace vexcore
