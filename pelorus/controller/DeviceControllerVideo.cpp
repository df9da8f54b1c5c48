#include "base/Results.h"
#include "pelorus/controller/DeviceControllerImpl.h"
#include "pelorus/messages/AVStreamMulticastAddr.h"
#include "pelorus/messages/AVStreamParam.h"
#include "pelorus/messages/BlindAbility.h"
#include "pelorus/messages/BlindAreaParam.h"
#include "pelorus/messages/CameraROIInfoParam.h"
#include "pelorus/messages/CameraSVCStreamParam.h"
#include "pelorus/messages/ChannelId.h"
#include "pelorus/messages/EtOperatorType.h"
#include "pelorus/messages/EtVideoOutSwitchFlag.h"
#include "pelorus/messages/FisheyeAbility.h"
#include "pelorus/messages/FisheyeParam.h"
#include "pelorus/messages/FisheyeVideoLayout.h"
#include "pelorus/messages/FisheyeVideoLayoutSupport.h"
#include "pelorus/messages/OSDAbility.h"
#include "pelorus/messages/OSDUserParam.h"
#include "pelorus/messages/ROIInfoParam.h"
#include "pelorus/messages/SVCStreamParam.h"
#include "pelorus/messages/StreamId.h"
#include "pelorus/messages/VideoAbility.h"
#include "pelorus/messages/VideoSystem.h"
#include "pelorus/messages/VideoSystemParam.h"

#include <algorithm>

namespace pelorus {

int DeviceControllerImpl::getVideoAbility(int channel, VideoAbility& out) {
    return read(30009, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getOSDAbility(int channel, OSDAbility& out) { return read(30011, {ChannelId(channel)}, out); }

int DeviceControllerImpl::getAllVideoSystem(int channel, std::vector<VideoSystem>& out) {
    return read(30019, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::getVideoSystemParam(int channel, VideoSystemParam& out) {
    return read(35050, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setVideoSystemParam(int channel, const VideoSystemParam& item) {
    return write(35052, {ChannelId(channel), item});
}

int DeviceControllerImpl::getBlindAbility(int channel, BlindAbility& out) {
    return read(30025, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::setAllAVStreamParam(const std::vector<AVStreamParam>& items) {
    return write(35010, {ChannelId(-1), StreamId(-1), items});
}
int DeviceControllerImpl::setChannelAVStreamParam(int channel, const std::vector<AVStreamParam>& items) {
    return write(35010, {ChannelId(channel), StreamId(-1), items});
}
int DeviceControllerImpl::setAVStreamParam(int channel, int stream, const AVStreamParam& item) {
    return write(35010, {ChannelId(channel), StreamId(stream), std::vector{item}});
}
int DeviceControllerImpl::getAllAVStreamParam(std::vector<AVStreamParam>& out) {
    return read(35008, {ChannelId(-1), StreamId(-1)}, out);
}
int DeviceControllerImpl::getChannelAVStreamParam(int channel, std::vector<AVStreamParam>& out) {
    return read(35008, {ChannelId(channel), StreamId(-1)}, out);
}
int DeviceControllerImpl::getAVStreamParam(int channel, int stream, AVStreamParam& out) {
    return readFirst(35008, {ChannelId(channel), StreamId(stream)}, out);
}

int DeviceControllerImpl::setAllAVStreamMulticastAddr(const std::vector<AVStreamMulticastAddr>& items) {
    return write(35029, {ChannelId(-1), items});
}
int DeviceControllerImpl::setAVStreamMulticastAddr(int channel, const AVStreamMulticastAddr& item) {
    return write(35029, {ChannelId(channel), std::vector{item}});
}
int DeviceControllerImpl::getAllAVStreamMulticastAddr(std::vector<AVStreamMulticastAddr>& out) {
    return read(35027, {ChannelId(-1)}, out);
}
int DeviceControllerImpl::getAVStreamMulticastAddr(int channel, AVStreamMulticastAddr& out) {
    return readFirst(35027, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getEtVideoOutSwitchFlag(int channel, EtVideoOutSwitchFlag& out) {
    return read(35024, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setEtVideoOutSwitchFlag(int channel, const EtVideoOutSwitchFlag& item) {
    return write(35026, {ChannelId(channel), item});
}

int DeviceControllerImpl::addBlindAreaParam(int channel, const BlindAreaParam& item) {
    return write(35046, {ChannelId(channel), operation(1), std::vector{item}});
}
int DeviceControllerImpl::deleteBlindAreaParam(int channel, int areaId) {
    return write(35046, {ChannelId(channel), operation(2), std::vector{BlindAreaParam().setAreaId(areaId)}});
}
int DeviceControllerImpl::clearBlindAreaParam(int channel) { return write(35046, {ChannelId(channel), operation(3)}); }
int DeviceControllerImpl::modifyBlindAreaParam(int channel, const BlindAreaParam& item) {
    return write(35046, {ChannelId(channel), operation(4), std::vector{item}});
}
int DeviceControllerImpl::modifyChannelBlindAreaParam(int channel, const std::vector<BlindAreaParam>& items) {
    return write(35046, {ChannelId(channel), operation(4), items});
}
int DeviceControllerImpl::getChannelBlindAreaParam(int channel, std::vector<BlindAreaParam>& out) {
    return read(35046, {ChannelId(channel), operation(5)}, out);
}
int DeviceControllerImpl::getAllBlindAreaParam(std::vector<BlindAreaParam>& out) {
    return read(35046, {ChannelId(-1), operation(5)}, out);
}
// Areas are numbered in each channel anew.
int DeviceControllerImpl::getBlindAreaParam(int channel, int areaId, BlindAreaParam& out) {
    std::vector<BlindAreaParam> areas;
    if (const int result = getAllBlindAreaParam(areas)) return result;
    std::erase_if(areas, [&](const BlindAreaParam& area) { return area.getAreaId() != areaId; });
    std::stable_partition(areas.begin(), areas.end(),
                          [&](const BlindAreaParam& area) { return area.getChannelId() == channel; });
    return takeFirst(areas, out, quenor::Result::NotConfigured);
}
int DeviceControllerImpl::operateBlindAreaParam(int channel, int areaId) {
    return write(35046, {ChannelId(channel), operation(7), std::vector{BlindAreaParam().setAreaId(areaId)}});
}
int DeviceControllerImpl::setChannelBlindAreaParam(int channel, const std::vector<BlindAreaParam>& items) {
    return write(35046, {ChannelId(channel), operation(8), items});
}
int DeviceControllerImpl::setAllBlindAreaParam(const std::vector<BlindAreaParam>& items) {
    return write(35046, {ChannelId(-1), operation(8), items});
}

int DeviceControllerImpl::getAllCameraSVCStreamParam(std::vector<CameraSVCStreamParam>& out) {
    return read(35004, {ChannelId(-1), StreamId(-1)}, out);
}
int DeviceControllerImpl::setAllCameraSVCStreamParam(const std::vector<CameraSVCStreamParam>& items) {
    return write(35006, {ChannelId(-1), StreamId(-1), items});
}

int DeviceControllerImpl::setAllSVCStreamParam(int channel, const std::vector<SVCStreamParam>& items) {
    return write(35006, {ChannelId(channel), StreamId(-1), items});
}
int DeviceControllerImpl::getAllSVCStreamParam(int channel, std::vector<SVCStreamParam>& out) {
    return read(35004, {ChannelId(channel), StreamId(-1)}, out);
}
int DeviceControllerImpl::setSVCStreamParam(int channel, int stream, const SVCStreamParam& item) {
    return write(35006, {ChannelId(channel), StreamId(stream), std::vector{item}});
}
int DeviceControllerImpl::getSVCStreamParam(int channel, int stream, SVCStreamParam& out) {
    return readFirst(35004, {ChannelId(channel), StreamId(stream)}, out);
}

int DeviceControllerImpl::getAllCameraROIInfoParam(std::vector<CameraROIInfoParam>& out) {
    return read(35011, {ChannelId(-1), StreamId(-1)}, out);
}

int DeviceControllerImpl::getAllROIInfoParam(int channel, std::vector<ROIInfoParam>& out) {
    return read(35011, {ChannelId(channel), StreamId(-1)}, out);
}
int DeviceControllerImpl::setAllROIInfoParam(int channel, const std::vector<ROIInfoParam>& items) {
    return write(35013, {ChannelId(channel), StreamId(-1), items});
}
int DeviceControllerImpl::getStreamROIInfoParam(int channel, int stream, std::vector<ROIInfoParam>& out) {
    return read(35011, {ChannelId(channel), StreamId(stream)}, out);
}
int DeviceControllerImpl::setStreamROIInfoParam(int channel, int stream, const std::vector<ROIInfoParam>& items) {
    return write(35013, {ChannelId(channel), StreamId(stream), items});
}

int DeviceControllerImpl::setOSDUserParam(int channel, const OSDUserParam& item) {
    return write(35021, {ChannelId(channel), item});
}
int DeviceControllerImpl::getOSDUserParam(int channel, OSDUserParam& out) {
    return read(35022, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setAllOSDUserParam(const std::vector<OSDUserParam>& items) {
    return write(35021, {ChannelId(-1), items});
}
int DeviceControllerImpl::getAllOSDUserParam(std::vector<OSDUserParam>& out) {
    return read(35022, {ChannelId(-1)}, out);
}

int DeviceControllerImpl::getFisheyeAbility(FisheyeAbility& out, int channel) {
    return read(30037, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::getFisheyeParam(FisheyeParam& out, int channel) {
    return read(34901, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setFisheyeParam(const FisheyeParam& item, int channel) {
    return write(34903, {ChannelId(channel), item});
}

int DeviceControllerImpl::getAllFisheyeVideoLayoutSupport(std::vector<FisheyeVideoLayoutSupport>& out, int channel) {
    return read(34904, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getFisheyeVideoLayout(FisheyeVideoLayout& out, int channel) {
    return read(34906, {ChannelId(channel)}, out);
}

}  // namespace pelorus
