#include "base/Results.h"
#include "pelorus/controller/DeviceControllerImpl.h"
#include "pelorus/messages/AlarmActionID.h"
#include "pelorus/messages/AlarmInfoExQueryParam.h"
#include "pelorus/messages/AlarmServiceParam.h"
#include "pelorus/messages/AlarmSourceID.h"
#include "pelorus/messages/CameraInfo.h"
#include "pelorus/messages/ChannelId.h"
#include "pelorus/messages/DiskAlarmEvent.h"
#include "pelorus/messages/EtAlarmOutId.h"
#include "pelorus/messages/EtIPProtoVer.h"
#include "pelorus/messages/EtState.h"
#include "pelorus/messages/IOAlarmEvent.h"
#include "pelorus/messages/IOAlarmOutActionParam.h"
#include "pelorus/messages/ManualAlarmParam.h"
#include "pelorus/messages/MotionDetectEvent.h"
#include "pelorus/messages/MotionDetectionAbility.h"
#include "pelorus/messages/NVRIntelligenceAlarmEvent.h"
#include "pelorus/messages/NetworkAlarmEvent.h"
#include "pelorus/messages/PIRAlarmEvent.h"
#include "pelorus/messages/QNInterger.h"
#include "pelorus/messages/SMTPActionParam.h"
#include "pelorus/messages/SystemAlarmParam.h"
#include "pelorus/messages/VideoLostAlarmEvent.h"

namespace pelorus {

int DeviceControllerImpl::getMotionDetectionAbility(int channel, MotionDetectionAbility& out) {
    return read(30021, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::setIOAlarmEvent(const IOAlarmEvent& item, int channel) {
    return write(31501, {ChannelId(channel), std::vector{item}});
}
int DeviceControllerImpl::setAllIOAlarmEvent(const std::vector<IOAlarmEvent>& items, int channel) {
    return write(31501, {ChannelId(channel), items});
}
int DeviceControllerImpl::getIOAlarmEvent(int source, IOAlarmEvent& out, int channel) {
    return readFirst(31502, {ChannelId(channel), AlarmSourceID(source)}, out);
}
int DeviceControllerImpl::getAllIOAlarmEvent(std::vector<IOAlarmEvent>& out, int channel) {
    return read(31502, {ChannelId(channel), AlarmSourceID(-1)}, out);
}

int DeviceControllerImpl::setDiskAlarmEvent(const DiskAlarmEvent& item, int channel) {
    return write(31516, {ChannelId(channel), std::vector{item}});
}
int DeviceControllerImpl::setAllDiskAlarmEvent(const std::vector<DiskAlarmEvent>& items, int channel) {
    return write(31516, {ChannelId(channel), items});
}
int DeviceControllerImpl::getDiskAlarmEvent(int source, DiskAlarmEvent& out, int channel) {
    return readFirst(31517, {ChannelId(channel), AlarmSourceID(source)}, out);
}
int DeviceControllerImpl::getAllDiskAlarmEvent(std::vector<DiskAlarmEvent>& out, int channel) {
    return read(31517, {ChannelId(channel), AlarmSourceID(-1)}, out);
}

int DeviceControllerImpl::setNetworkAlarmEvent(const NetworkAlarmEvent& item, int channel) {
    return write(31519, {ChannelId(channel), std::vector{item}});
}
int DeviceControllerImpl::setAllNetworkAlarmEvent(const std::vector<NetworkAlarmEvent>& items, int channel) {
    return write(31519, {ChannelId(channel), items});
}
int DeviceControllerImpl::getNetworkAlarmEvent(int source, NetworkAlarmEvent& out, int channel) {
    return readFirst(31520, {ChannelId(channel), AlarmSourceID(source)}, out);
}
int DeviceControllerImpl::getAllNetworkAlarmEvent(std::vector<NetworkAlarmEvent>& out, int channel) {
    return read(31520, {ChannelId(channel), AlarmSourceID(-1)}, out);
}

int DeviceControllerImpl::setPIRAlarmEvent(const PIRAlarmEvent& item, int channel) {
    return write(31515, {ChannelId(channel), std::vector{item}});
}
int DeviceControllerImpl::setAllPIRAlarmEvent(const std::vector<PIRAlarmEvent>& items, int channel) {
    return write(31515, {ChannelId(channel), items});
}
int DeviceControllerImpl::getPIRAlarmEvent(int source, PIRAlarmEvent& out, int channel) {
    return readFirst(31513, {ChannelId(channel), AlarmSourceID(source)}, out);
}
int DeviceControllerImpl::getAllPIRAlarmEvent(std::vector<PIRAlarmEvent>& out, int channel) {
    return read(31513, {ChannelId(channel), AlarmSourceID(-1)}, out);
}

int DeviceControllerImpl::setMotionDetectEvent(const MotionDetectEvent& item) {
    return write(31504, {std::vector{item}});
}
int DeviceControllerImpl::setAllMotionDetectEvent(const std::vector<MotionDetectEvent>& items) {
    return write(31504, {items});
}
int DeviceControllerImpl::getMotionDetectEvent(int channel, MotionDetectEvent& out) {
    return readFirst(31505, {ChannelId(channel)}, out, quenor::Result::QueueEmpty);
}
int DeviceControllerImpl::getAllMotionDetectEvent(std::vector<MotionDetectEvent>& out) {
    return read(31505, {ChannelId(-1)}, out);
}

int DeviceControllerImpl::setIOAlarmOutActionParam(const IOAlarmOutActionParam& item, int channel) {
    return write(31539, {ChannelId(channel), std::vector{item}});
}
int DeviceControllerImpl::setAllIOAlarmOutActionParam(const std::vector<IOAlarmOutActionParam>& items, int channel) {
    return write(31539, {ChannelId(channel), items});
}
int DeviceControllerImpl::getIOAlarmOutActionParam(int action, IOAlarmOutActionParam& out, int channel) {
    return readFirst(31540, {ChannelId(channel), AlarmActionID(action)}, out);
}
int DeviceControllerImpl::getAllIOAlarmOutActionParam(std::vector<IOAlarmOutActionParam>& out, int channel) {
    return read(31540, {ChannelId(channel), AlarmActionID(-1)}, out);
}

int DeviceControllerImpl::testSMTPActionParam(const SMTPActionParam& item, int& state, int channel) {
    return readValue(32723, {ChannelId(channel), item}, &EtState::getState, state);
}
int DeviceControllerImpl::setSMTPActionParam(const SMTPActionParam& item, int channel) {
    return write(31542, {ChannelId(channel), item});
}
int DeviceControllerImpl::getSMTPActionParam(SMTPActionParam& out, int channel) {
    return read(31543, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getAlarmServiceParam(int ipVersion, AlarmServiceParam& out, int channel) {
    return read(31525, {ChannelId(channel), EtIPProtoVer(ipVersion)}, out);
}
int DeviceControllerImpl::setAlarmServiceParam(const AlarmServiceParam& item, int channel) {
    return write(31527, {ChannelId(channel), item});
}

int DeviceControllerImpl::setManualAlarmParam(int channel, const ManualAlarmParam& item) {
    return write(31537, {ChannelId(channel), item});
}

int DeviceControllerImpl::getAllCameraInfoByAlarmQuery(const AlarmInfoExQueryParam& item,
                                                       std::vector<CameraInfo>& out) {
    return read(42528, {item}, out);
}

int DeviceControllerImpl::getVideoLostAlarmEvent(int channel, VideoLostAlarmEvent& out) {
    return read(42505, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setVideoLostAlarmEvent(int channel, const VideoLostAlarmEvent& item) {
    return write(42507, {ChannelId(channel), item});
}

int DeviceControllerImpl::getNVRIntelligenceAlarmEvent(int channel, NVRIntelligenceAlarmEvent& out) {
    return read(42509, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setNVRIntelligenceAlarmEvent(int channel, const NVRIntelligenceAlarmEvent& item) {
    return write(42511, {ChannelId(channel), item});
}

int DeviceControllerImpl::getSystemAlarmParam(SystemAlarmParam& out) { return read(42513, {}, out); }
int DeviceControllerImpl::setSystemAlarmParam(const SystemAlarmParam& item) { return write(42515, {item}); }

int DeviceControllerImpl::setAlarmOutState(int alarmOut, bool on) {
    return write(42517, {EtAlarmOutId(alarmOut), QNInterger(on)});
}

}  // namespace pelorus
