#include "base/text/Numbers.h"
#include "dictionary/engine/BinaryForm.h"
#include "vexcore/DeviceRecordStatReport.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/messages/RecordServiceState.h"

namespace vexcore {

RecordInfo::RecordInfo(const char* deviceId, const char* deviceIp, int cameraId) : CameraId_(cameraId) {
    setDeviceId(deviceId);
    setDeviceIP(deviceIp);
}

DeviceRecordStatReport::DeviceRecordStatReport(const char* deviceId, int cameraId)
    : CameraId_(cameraId), RecordSaveDays_(1) {
    setDeviceId(deviceId);
}

void RecordServiceState::toXml(quenor::XmlWriter& out) const {
    out.open("State");
    out.attribute("State", std::to_string(State_));
    out.close();
}

bool RecordServiceState::fromXml(quenor::XmlElement element) {
    const quenor::XmlElement child = element.child("State");
    const quenor::XmlAttribute state = (child ? child : element).attribute("State");
    if (state) State_ = quenor::leadingInt(state.value());
    return bool(state);
}

}  // namespace vexcore
