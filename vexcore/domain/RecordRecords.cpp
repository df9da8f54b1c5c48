#include <algorithm>

#include "base/text/Numbers.h"
#include "dictionary/engine/BinaryForm.h"
#include "vexcore/AlarmRecordPolicy.h"
#include "vexcore/DeviceRecordStatReport.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/RecordQualityParam.h"
#include "vexcore/ScheduleRecordPolicy.h"
#include "vexcore/domain/PolicyParts.h"
#include "vexcore/messages/RecordServiceState.h"

namespace vexcore {

RecordInfo::RecordInfo(const char* deviceId, const char* deviceIp, int cameraId) : CameraId_(cameraId) {
    setDeviceId(deviceId);
    setDeviceIP(deviceIp);
}

DeviceRecordStatReport::DeviceRecordStatReport(const std::string& deviceId, int cameraId)
    : DeviceId_(deviceId), CameraId_(cameraId), RecordSaveDays_(1) {}

void RecordServiceState::toXml(quenor::XmlWriter& out) const {
    out.open("State");
    out.attribute("State", std::to_string(State_));
    out.close();
}

bool RecordServiceState::fromXml(quenor::XmlElement element) {
    const quenor::XmlElement child = element.child("State");
    const quenor::XmlAttribute state = (child ? child : element).attribute("State");
    const std::string text = state ? state.value() : child.text();
    if (!state && !quenor::beginsWithNumber(text)) return false;
    State_ = quenor::leadingInt(text);
    return true;
}

/// The frame rate loses its fraction.
bool RecordQualityParam::writeBody(quenor::ByteWriter& out) const {
    const VideoEncodeQuality& video = VideoEncodeQuality_;
    out.write(CameraId_).write(video.getImageFormatId()).write(static_cast<std::int32_t>(video.getFrameRate()));
    out.write(video.getBitRateType()).write(video.getBitRate()).write(video.getQuant()).write(video.getQuality());
    return true;
}

bool RecordQualityParam::readBody(quenor::ByteReader& in) {
    std::int32_t format, frameRate, bitRateType, bitRate, quant, quality;
    if (!in.read(CameraId_) || !in.read(format) || !in.read(frameRate) || !in.read(bitRateType) || !in.read(bitRate) ||
        !in.read(quant) || !in.read(quality))
        return false;
    VideoEncodeQuality& video = VideoEncodeQuality_;
    return video.setImageFormatId(format) && video.setFrameRate(frameRate) && video.setBitRateType(bitRateType) &&
           video.setBitRate(bitRate) && video.setQuant(quant) && video.setQuality(quality);
}

bool AlarmRecordPolicy::setAlarmRecordTime(int before, int after) {
    return setAlarmPreRecordTime(before) && setAlarmDelayRecordTime(after);
}

void AlarmRecordPolicy::addAlarmEvent(const AlarmEvent& event) { addOnce(AlarmEventList_, event); }

bool AlarmRecordPolicy::operator==(const AlarmRecordPolicy& other) const {
    return AlarmPreRecordTime_ == other.AlarmPreRecordTime_ && AlarmDelayRecordTime_ == other.AlarmDelayRecordTime_ &&
           AlarmRecordFileLockedState_ == other.AlarmRecordFileLockedState_ &&
           AlarmRecordOpenState_ == other.AlarmRecordOpenState_ &&
           std::ranges::is_permutation(AlarmEventList_, other.AlarmEventList_);
}

bool ScheduleRecordPolicy::operator==(const ScheduleRecordPolicy& other) const {
    return ScheduleRecordOpenState_ == other.ScheduleRecordOpenState_ &&
           ScheduleRecordType_ == other.ScheduleRecordType_ &&
           haveSameDays(ScheduleTimeParam_, other.ScheduleTimeParam_);
}

}  // namespace vexcore
