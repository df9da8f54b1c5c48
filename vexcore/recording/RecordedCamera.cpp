#include "vexcore/recording/RecordedCamera.h"

#include <utility>

#include "platform/TimeUnits.h"
#include "vexcore/IRecordStateListener.h"

namespace vexcore {

int RecordedCamera::measure() {
    constexpr std::int64_t Shortest = 10 * quenor::Second;  // or a single key picture would look like a flood
    const std::int64_t now = quenor::Clock::steady(), passed = now - lastMeasure_;
    if (passed < Shortest) return speed_;
    lastMeasure_ = now;
    return speed_ = static_cast<int>(received_.exchange(0) * quenor::Second / passed);
}

void RecordedCamera::setConnection(int code) {
    const std::lock_guard guard(mutex_);
    if (isClosed_) return;  // maybe it's open anew, and another one speaks for it
    connection_ = code;
    service_.setLost(code != 0);
    notices_.postState(info_, state());
}

void RecordedCamera::setOtherDevice(const std::string& id) {
    if (otherDevice_ != id && !id.empty()) service_.tellOtherDevice(id);
    otherDevice_ = id;
}

int RecordedCamera::state() const {
    const int connection = connection_;
    return connection != 0 ? connection : service_.getState();
}

void RecordedCamera::demand(const DeviceBaseInfo& device, int streamId) {
    const std::lock_guard guard(mutex_);
    ++demand_.number;
    demand_.device = device;
    demand_.streamId = streamId;
}

void RecordedCamera::setAddress(const std::string& ip) {
    service_.setAddress(ip);
    const std::lock_guard guard(mutex_);
    demand_.device.setDeviceIP(ip.c_str());
}

RecordedCamera::Demand RecordedCamera::getDemand() const {
    const std::lock_guard guard(mutex_);
    Demand demand = demand_;
    demand.isRecorded = !followed_.empty();
    demand.isAwaited = reasons_.isAwaited();
    return demand;
}

std::int64_t RecordedCamera::update(const std::function<void(RecordReasons&)>& change) {
    const std::lock_guard guard(mutex_);
    if (change && !isClosed_) change(reasons_);
    const int before = reasons_.secondsBefore();
    if (before != secondsBefore_) service_.setSecondsBefore(secondsBefore_ = before);
    const RecordReasons::Present present = reasons_.at(RecordMoment::now());
    if (present.reasons != followed_ || present.isLocked != isLocked_) {
        service_.setReasons(present.reasons, present.isLocked);
        followed_ = present.reasons;  // not before: memory may have run out
        isLocked_ = present.isLocked;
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
        service_.setLost(true);  // what it still stores is no news of one that is opened in its place
        notices_.postState(info_, CameraRecording::NotWanted);
    });
}

}  // namespace vexcore
