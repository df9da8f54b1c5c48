#include "vexcore/RemoteAlarmlinksConfigure.h"
#include "dictionary/engine/ByteFields.h"
#include "vexcore/AlarmIOEvent.h"
#include "vexcore/AlarmParam.h"
#include "vexcore/AlarmServiceParam.h"
#include "vexcore/DiskAlarmParam.h"
#include "vexcore/DiskAlarmParamV2.h"
#include "vexcore/MotionDetectionEvent.h"
#include "vexcore/MotionDetectionEventV2.h"
#include "vexcore/NetworkAlarmParam.h"
#include "vexcore/OcclusionDetectionEvent.h"
#include "vexcore/PIRAlarmEvent.h"
#include "vexcore/Results.h"
#include "vexcore/domain/AlarmEventXml.h"
#include "vexcore/messages/AlarmOutState.h"
#include "vexcore/protocol/CommandBody.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

constexpr auto occlusionSet = Operator::get;  // devices take this number for it

ConfigureParam ofCamera(int camera) { return {.cameraId = camera}; }

template <class Event>
int setEvents(DeviceCall device, int subCommand, int camera, const std::vector<Event>& events) {
    if (!canCarry(refer(events), configureRow(subCommand))) return Result::InvalidParameter;
    return device.setText(subCommand, ofCamera(camera), alarmEventsToXml(events));
}

template <class Event>
int getEvents(DeviceCall device, int subCommand, int camera, std::vector<Event>& events) {
    std::string text;
    const int result = device.getText(subCommand, ofCamera(camera), text);
    return result == 0 && !alarmEventsFromXml(text, events) ? Result::DamagedCommandBody : result;
}

template <class Event>
int getEvent(DeviceCall device, int subCommand, int camera, Event& event) {
    std::vector<Event> events;
    const int result = getEvents(std::move(device), subCommand, camera, events);
    return result == 0 ? Exchange::takeOne(subCommand, ofCamera(camera), std::move(events), event) : result;
}

AlarmOutState makeState(int id, int type, int value) {
    AlarmOutState state;
    state.setAlarmOutId(id);
    state.setType(type);
    state.setState(value);
    return state;
}

}  // namespace

// clang-format off

int RemoteAlarmlinksConfigure::setAlarmIOEvent(int id, const AlarmIOEvent& in, std::uint8_t kind) { return device(kind).setOne(3, {.alarmInId = id}, in); }
int RemoteAlarmlinksConfigure::getAlarmIOEvent(int id, AlarmIOEvent& out, std::uint8_t kind) { return device(kind).getOne(3, {.alarmInId = id}, out); }
int RemoteAlarmlinksConfigure::setAllAlarmIOEvent(const std::vector<AlarmIOEvent>& in, std::uint8_t kind) { return device(kind).set(3, {.alarmInId = -1}, in); }
int RemoteAlarmlinksConfigure::getAllAlarmIOEvent(std::vector<AlarmIOEvent>& out, std::uint8_t kind) { return device(kind).get(3, {.alarmInId = -1}, out); }
int RemoteAlarmlinksConfigure::setAlarmServiceParam(int ip, const AlarmServiceParam& in) { return device().set(39, {.ipProtoVer = ip}, in); }
int RemoteAlarmlinksConfigure::getAlarmServiceParam(int ip, AlarmServiceParam& out) { return device().get(39, {.ipProtoVer = ip}, out); }
int RemoteAlarmlinksConfigure::setAlarmParam(const AlarmParam& in) { return device().set(85, {}, in); }
int RemoteAlarmlinksConfigure::getAlarmParam(AlarmParam& out) { return device().get(85, {}, out); }
int RemoteAlarmlinksConfigure::setDiskAlarmParam(const DiskAlarmParam& in) { return device().set(33, {}, in); }
int RemoteAlarmlinksConfigure::getDiskAlarmParam(DiskAlarmParam& out) { return device().get(33, {}, out); }
int RemoteAlarmlinksConfigure::setDiskAlarmParamV2(const DiskAlarmParamV2& in) { return device().set(117, {}, in); }
int RemoteAlarmlinksConfigure::getDiskAlarmParamV2(DiskAlarmParamV2& out) { return device().get(117, {}, out); }
int RemoteAlarmlinksConfigure::setNetworkAlarmParam(const NetworkAlarmParam& in) { return device().set(116, {}, in); }
int RemoteAlarmlinksConfigure::getNetworkAlarmParam(NetworkAlarmParam& out) { return device().get(116, {}, out); }
int RemoteAlarmlinksConfigure::setMotionDetectionEvent(int camera, const MotionDetectionEvent& in) { return device().setOne(5, {.cameraId = camera}, in); }
int RemoteAlarmlinksConfigure::getMotionDetectionEvent(int camera, MotionDetectionEvent& out) { return device().getOne(5, {.cameraId = camera}, out); }
int RemoteAlarmlinksConfigure::setAllMotionDetectionEvent(const std::vector<MotionDetectionEvent>& in) { return device().set(5, {.cameraId = -1}, in); }
int RemoteAlarmlinksConfigure::getAllMotionDetectionEvent(std::vector<MotionDetectionEvent>& out) { return device().get(5, {.cameraId = -1}, out); }
int RemoteAlarmlinksConfigure::setMotionDetectionEventV2(int camera, const MotionDetectionEventV2& in) { return setEvents(device(), 109, camera, std::vector{in}); }
int RemoteAlarmlinksConfigure::getMotionDetectionEventV2(int camera, MotionDetectionEventV2& out) { return getEvent(device(), 109, camera, out); }
int RemoteAlarmlinksConfigure::setAllMotionDetectionEventV2(const std::vector<MotionDetectionEventV2>& in) { return setEvents(device(), 109, -1, in); }
int RemoteAlarmlinksConfigure::getAllMotionDetectionEventV2(std::vector<MotionDetectionEventV2>& out) { return getEvents(device(), 109, -1, out); }
int RemoteAlarmlinksConfigure::setOcclusionDetectionEvent(int camera, const OcclusionDetectionEvent& in) { return device().setOne(4, {.cameraId = camera}, in, occlusionSet); }
int RemoteAlarmlinksConfigure::getOcclusionDetectionEvent(int camera, OcclusionDetectionEvent& out) { return device().getOne(4, {.cameraId = camera}, out); }
int RemoteAlarmlinksConfigure::setAllOcclusionDetectionEvent(const std::vector<OcclusionDetectionEvent>& in) { return device().set(4, {.cameraId = -1}, in, occlusionSet); }
int RemoteAlarmlinksConfigure::getAllOcclusionDetectionEvent(std::vector<OcclusionDetectionEvent>& out) { return device().get(4, {.cameraId = -1}, out); }
int RemoteAlarmlinksConfigure::setPIRAlarmEvent(int camera, const PIRAlarmEvent& in) { return setEvents(device(), 125, camera, std::vector{in}); }
int RemoteAlarmlinksConfigure::getPIRAlarmEvent(int camera, PIRAlarmEvent& out) { return getEvent(device(), 125, camera, out); }
int RemoteAlarmlinksConfigure::setAllPIRAlarmEvent(const std::vector<PIRAlarmEvent>& in) { return setEvents(device(), 125, -1, in); }
int RemoteAlarmlinksConfigure::getAllPIRAlarmEvent(std::vector<PIRAlarmEvent>& out) { return getEvents(device(), 125, -1, out); }

// clang-format on

int RemoteAlarmlinksConfigure::setAlarmOut(int id, int type, int state) {
    return device().set(45, {}, makeState(id, type, state));
}
int RemoteAlarmlinksConfigure::getAlarmOut(int id, int type, int& state) {
    AlarmOutState answer;
    const int result = device().select(45, {}, makeState(id, type, 0), answer);
    if (result == 0) state = answer.getState();
    return result;
}

int RemoteAlarmlinksConfigure::manualAlarm(int type, int state, const std::vector<int>& ids) {
    quenor::ByteWriter body;
    body.write(type).write(state).write(static_cast<std::uint32_t>(ids.size()));
    for (const int id : ids) body.write(id);
    return device().sendBytes(553, body.bytes());
}

}  // namespace vexcore
