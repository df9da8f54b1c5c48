#include "pelorus/controller/DeviceControllerImpl.h"
#include "pelorus/domain/IntelligenceLibInfo.h"
#include "pelorus/messages/AbnormalSpeedAbility.h"
#include "pelorus/messages/AbnormalSpeedParam.h"
#include "pelorus/messages/AdvancedAbility.h"
#include "pelorus/messages/AdvancedParam.h"
#include "pelorus/messages/CameraTamperAbility.h"
#include "pelorus/messages/CameraTamperParam.h"
#include "pelorus/messages/ChannelId.h"
#include "pelorus/messages/ConverseAbility.h"
#include "pelorus/messages/ConverseParam.h"
#include "pelorus/messages/HCNTAbility.h"
#include "pelorus/messages/HCNTParam.h"
#include "pelorus/messages/HCNTQueryCondition.h"
#include "pelorus/messages/HCNTQueryResult.h"
#include "pelorus/messages/LoiterAbility.h"
#include "pelorus/messages/LoiterParam.h"
#include "pelorus/messages/MultiLoiterAbility.h"
#include "pelorus/messages/MultiLoiterParam.h"
#include "pelorus/messages/MultiTripWireAbility.h"
#include "pelorus/messages/MultiTripWireParam.h"
#include "pelorus/messages/NoParkingAbility.h"
#include "pelorus/messages/NoParkingParam.h"
#include "pelorus/messages/ObjLeftAbility.h"
#include "pelorus/messages/ObjLeftParam.h"
#include "pelorus/messages/ObjMovedAbility.h"
#include "pelorus/messages/ObjMovedParam.h"
#include "pelorus/messages/PerimeterAbility.h"
#include "pelorus/messages/PerimeterParam.h"
#include "pelorus/messages/SignalBadAbility.h"
#include "pelorus/messages/SignalBadParam.h"
#include "pelorus/messages/TripWireAbility.h"
#include "pelorus/messages/TripWireParam.h"

namespace pelorus {

int DeviceControllerImpl::getIntelligenceLibInfo(int channel, IntelligenceLibInfo& out) {
    return read(20061, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getPerimeterAbility(int channel, PerimeterAbility& out) {
    return read(20037, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setPerimeterParam(int channel, const PerimeterParam& item) {
    return write(20001, {ChannelId(channel), item});
}
int DeviceControllerImpl::getPerimeterParam(int channel, PerimeterParam& out) {
    return read(20002, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getTripWireAbility(int channel, TripWireAbility& out) {
    return read(20039, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setTripWireParam(int channel, const TripWireParam& item) {
    return write(20004, {ChannelId(channel), item});
}
int DeviceControllerImpl::getTripWireParam(int channel, TripWireParam& out) {
    return read(20005, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getMultiTripWireAbility(int channel, MultiTripWireAbility& out) {
    return read(20041, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setMultiTripWireParam(int channel, const MultiTripWireParam& item) {
    return write(20007, {ChannelId(channel), item});
}
int DeviceControllerImpl::getMultiTripWireParam(int channel, MultiTripWireParam& out) {
    return read(20008, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getLoiterAbility(int channel, LoiterAbility& out) {
    return read(20043, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setLoiterParam(int channel, const LoiterParam& item) {
    return write(20010, {ChannelId(channel), item});
}
int DeviceControllerImpl::getLoiterParam(int channel, LoiterParam& out) {
    return read(20011, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getMultiLoiterAbility(int channel, MultiLoiterAbility& out) {
    return read(20045, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setMultiLoiterParam(int channel, const MultiLoiterParam& item) {
    return write(20013, {ChannelId(channel), item});
}
int DeviceControllerImpl::getMultiLoiterParam(int channel, MultiLoiterParam& out) {
    return read(20014, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getObjLeftAbility(int channel, ObjLeftAbility& out) {
    return read(20047, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setObjLeftParam(int channel, const ObjLeftParam& item) {
    return write(20016, {ChannelId(channel), item});
}
int DeviceControllerImpl::getObjLeftParam(int channel, ObjLeftParam& out) {
    return read(20017, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getObjMovedAbility(int channel, ObjMovedAbility& out) {
    return read(20049, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setObjMovedParam(int channel, const ObjMovedParam& item) {
    return write(20019, {ChannelId(channel), item});
}
int DeviceControllerImpl::getObjMovedParam(int channel, ObjMovedParam& out) {
    return read(20020, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getAbnormalSpeedAbility(int channel, AbnormalSpeedAbility& out) {
    return read(20051, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setAbnormalSpeedParam(int channel, const AbnormalSpeedParam& item) {
    return write(20022, {ChannelId(channel), item});
}
int DeviceControllerImpl::getAbnormalSpeedParam(int channel, AbnormalSpeedParam& out) {
    return read(20023, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getConverseAbility(int channel, ConverseAbility& out) {
    return read(20053, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setConverseParam(int channel, const ConverseParam& item) {
    return write(20025, {ChannelId(channel), item});
}
int DeviceControllerImpl::getConverseParam(int channel, ConverseParam& out) {
    return read(20026, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getNoParkingAbility(int channel, NoParkingAbility& out) {
    return read(20055, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setNoParkingParam(int channel, const NoParkingParam& item) {
    return write(20028, {ChannelId(channel), item});
}
int DeviceControllerImpl::getNoParkingParam(int channel, NoParkingParam& out) {
    return read(20029, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getAdvancedAbility(int channel, AdvancedAbility& out) {
    return read(20057, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setAdvancedParam(int channel, const AdvancedParam& item) {
    return write(20031, {ChannelId(channel), item});
}
int DeviceControllerImpl::getAdvancedParam(int channel, AdvancedParam& out) {
    return read(20032, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getSignalBadAbility(int channel, SignalBadAbility& out) {
    return read(20059, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setSignalBadParam(int channel, const SignalBadParam& item) {
    return write(20034, {ChannelId(channel), item});
}
int DeviceControllerImpl::getSignalBadParam(int channel, SignalBadParam& out) {
    return read(20035, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getCameraTamperAbility(int channel, CameraTamperAbility& out) {
    return read(20066, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setCameraTamperParam(int channel, const CameraTamperParam& item) {
    return write(20063, {ChannelId(channel), item});
}
int DeviceControllerImpl::getCameraTamperParam(int channel, CameraTamperParam& out) {
    return read(20064, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getHCNTAbility(int channel, HCNTAbility& out) {
    return read(20071, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setHCNTParam(int channel, const HCNTParam& item) {
    return write(20068, {ChannelId(channel), item});
}
int DeviceControllerImpl::getHCNTParam(int channel, HCNTParam& out) { return read(20069, {ChannelId(channel)}, out); }

int DeviceControllerImpl::queryHCNTResult(int channel, const HCNTQueryCondition& item, HCNTQueryResult& out) {
    return read(20073, {ChannelId(channel), item}, out);
}

}  // namespace pelorus
