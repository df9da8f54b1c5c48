#include "pelorus/controller/DeviceControllerImpl.h"
#include "pelorus/messages/AudioExAbility.h"
#include "pelorus/messages/AudioProcessAbility.h"
#include "pelorus/messages/AudioProcessInfo.h"
#include "pelorus/messages/ChannelId.h"
#include "pelorus/messages/EtComId.h"
#include "pelorus/messages/ExternUARTAbility.h"
#include "pelorus/messages/LoudhailerParam.h"
#include "pelorus/messages/PTZAbilityParam.h"
#include "pelorus/messages/PTZKeyboardParam.h"
#include "pelorus/messages/PTZParamEx.h"
#include "pelorus/messages/PTZTimer.h"
#include "pelorus/messages/RS232Param.h"
#include "pelorus/messages/RS485Device.h"
#include "pelorus/messages/ToneArmParam.h"

namespace pelorus {

int DeviceControllerImpl::getAudioExAbility(int channel, AudioExAbility& out) {
    return read(30013, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getPTZAbilityParam(int channel, PTZAbilityParam& out) {
    return read(30015, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getExternUARTAbility(ExternUARTAbility& out, int channel) {
    return read(41278, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::setAllToneArmParam(const std::vector<ToneArmParam>& items) {
    return write(35039, {ChannelId(-1), items});
}
int DeviceControllerImpl::setToneArmParam(int channel, const ToneArmParam& item) {
    return write(35039, {ChannelId(channel), std::vector{item}});
}
int DeviceControllerImpl::getAllToneArmParam(std::vector<ToneArmParam>& out) {
    return read(35037, {ChannelId(-1)}, out);
}
int DeviceControllerImpl::getToneArmParam(int channel, ToneArmParam& out) {
    return readFirst(35037, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::setAllLoudhailerParam(const std::vector<LoudhailerParam>& items) {
    return write(35042, {ChannelId(-1), items});
}
int DeviceControllerImpl::setLoudhailerParam(int channel, const LoudhailerParam& item) {
    return write(35042, {ChannelId(channel), std::vector{item}});
}
int DeviceControllerImpl::getAllLoudhailerParam(std::vector<LoudhailerParam>& out) {
    return read(35040, {ChannelId(-1)}, out);
}
int DeviceControllerImpl::getLoudhailerParam(int channel, LoudhailerParam& out) {
    return readFirst(35040, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getAudioProcessAbility(int channel, AudioProcessAbility& out) {
    return read(35053, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getAudioProcessInfo(int channel, AudioProcessInfo& out) {
    return read(35055, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setAudioProcessInfo(int channel, const AudioProcessInfo& item) {
    return write(35057, {ChannelId(channel), item});
}

int DeviceControllerImpl::setAllRS485Device(const std::vector<RS485Device>& items, int channel) {
    return write(33009, {ChannelId(channel), EtComId(-1), items});
}
int DeviceControllerImpl::setRS485Device(const RS485Device& item, int channel) {
    return write(33009, {ChannelId(channel), EtComId(item.getComId()), std::vector{item}});
}
int DeviceControllerImpl::getAllRS485Device(std::vector<RS485Device>& out, int channel) {
    return read(33007, {ChannelId(channel), EtComId(-1)}, out);
}
int DeviceControllerImpl::getRS485Device(int comId, RS485Device& out, int channel) {
    return readFirst(33007, {ChannelId(channel), EtComId(comId)}, out);
}

int DeviceControllerImpl::setAllRS232Param(const std::vector<RS232Param>& items, int channel) {
    return write(33015, {ChannelId(channel), EtComId(-1), items});
}
int DeviceControllerImpl::setRS232Param(const RS232Param& item, int channel) {
    return write(33015, {ChannelId(channel), EtComId(item.getComId()), std::vector{item}});
}
int DeviceControllerImpl::getAllRS232Param(std::vector<RS232Param>& out, int channel) {
    return read(33013, {ChannelId(channel), EtComId(-1)}, out);
}
int DeviceControllerImpl::getRS232Param(int comId, RS232Param& out, int channel) {
    return readFirst(33013, {ChannelId(channel), EtComId(comId)}, out);
}

int DeviceControllerImpl::getPTZParamEx(int channel, PTZParamEx& out) { return read(33001, {ChannelId(channel)}, out); }
int DeviceControllerImpl::setPTZParamEx(int channel, const PTZParamEx& item) {
    return write(33003, {ChannelId(channel), item});
}

int DeviceControllerImpl::getPTZKeyboardParam(PTZKeyboardParam& out, int channel) {
    return read(33004, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setPTZKeyboardParam(const PTZKeyboardParam& item, int channel) {
    return write(33006, {ChannelId(channel), item});
}

int DeviceControllerImpl::getPTZTimer(int channel, PTZTimer& out) {
    return readFirst(14007, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::getAllPTZTimer(std::vector<PTZTimer>& out) { return read(14007, {ChannelId(-1)}, out); }
int DeviceControllerImpl::setPTZTimer(int channel, const PTZTimer& item) {
    return write(14009, {ChannelId(channel), std::vector{item}});
}
int DeviceControllerImpl::setAllPTZTimer(const std::vector<PTZTimer>& items) {
    return write(14009, {ChannelId(-1), items});
}

}  // namespace pelorus
