#include "dictionary/engine/BinaryForm.h"
#include "vexcore/AlarmIOEvent.h"
#include "vexcore/MotionDetectionEvent.h"
#include "vexcore/PIRAlarmEvent.h"

namespace vexcore {
namespace {

constexpr std::size_t deviceIdWidth = 32;

/// The schedule and the four lists of actions, which every event has behind its own fields.
template <class Event>
bool writeReaction(const Event& event, quenor::ByteWriter& out) {
    return writeBinary(event.getScheduleTimeParam(), out) && writeBinary(*event.getAlarmOutAction(), out) &&
           writeBinary(*event.getAlarmRecordAction(), out) && writeBinary(*event.getAlarmPTZAction(), out) &&
           writeBinary(*event.getAlarmOverlayAction(), out);
}

template <class Event>
bool readReaction(quenor::ByteReader& in, Event& event, int cameraId) {
    ScheduleTimeParam schedule;
    schedule.setDeviceId(event.getDeviceId());
    schedule.setCameraId(cameraId);
    return readBinary(in, schedule) && event.setScheduleTimeParam(schedule) &&
           readBinary(in, *event.getAlarmOutAction()) && readBinary(in, *event.getAlarmRecordAction()) &&
           readBinary(in, *event.getAlarmPTZAction()) && readBinary(in, *event.getAlarmOverlayAction());
}

}  // namespace

bool AlarmIOEvent::writeBody(quenor::ByteWriter& out) const {
    out.writeText(DeviceId_, deviceIdWidth).write(AlarmInId_).write(AlarmIOEnableFlag_);
    return writeReaction(*this, out);
}

bool AlarmIOEvent::readBody(quenor::ByteReader& in) {
    return in.readText(deviceIdWidth, DeviceId_) && in.read(AlarmInId_) && in.read(AlarmIOEnableFlag_) &&
           readReaction(in, *this, 0);
}

bool PIRAlarmEvent::setAlarmInterval(std::int32_t value) {
    AlarmInterval_ = value == 0 ? 10 : value;
    return true;
}

bool MotionDetectionEvent::writeBody(quenor::ByteWriter& out) const {
    out.writeText(DeviceId_, deviceIdWidth).write(CameraId_).write(MotionDetectionEnableFlag_);
    return writeBinary(MotionDetectionParam_, out) && writeReaction(*this, out);
}

bool MotionDetectionEvent::readBody(quenor::ByteReader& in) {
    return in.readText(deviceIdWidth, DeviceId_) && in.read(CameraId_) && in.read(MotionDetectionEnableFlag_) &&
           readBinary(in, MotionDetectionParam_) && readReaction(in, *this, CameraId_);
}

}  // namespace vexcore
