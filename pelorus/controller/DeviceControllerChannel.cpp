#include "base/Results.h"
#include "pelorus/controller/DeviceControllerImpl.h"
#include "pelorus/messages/CameraDevice.h"
#include "pelorus/messages/ChannelAccessParam.h"
#include "pelorus/messages/ChannelId.h"
#include "pelorus/messages/ChannelInfo.h"
#include "pelorus/messages/ChannelStreamParam.h"
#include "pelorus/messages/HeterlogousOutputParam.h"
#include "pelorus/messages/LastPlayLayout.h"
#include "pelorus/messages/LiveVideoLayout.h"
#include "pelorus/messages/LiveVideoPlayerParam.h"
#include "pelorus/messages/LiveVideoRate.h"
#include "pelorus/messages/MessageControlUIOperate.h"
#include "pelorus/messages/MonitorID.h"
#include "pelorus/messages/MonitorParam.h"
#include "pelorus/messages/OperateLayoutVDRect.h"
#include "pelorus/messages/QNInterger.h"
#include "pelorus/messages/QNString.h"
#include "pelorus/messages/RecordChannelPlayback.h"
#include "pelorus/messages/RecordPlaybackParam.h"

namespace pelorus {

int DeviceControllerImpl::getAllLiveVideoLayout(std::vector<LiveVideoLayout>& out) { return read(43010, {}, out); }
int DeviceControllerImpl::setAllLiveVideoLayout(const std::vector<LiveVideoLayout>& items) {
    return write(43012, {items});
}
int DeviceControllerImpl::setAllLiveVideoLayoutByName(const std::string& name,
                                                      const std::vector<LiveVideoLayout>& items) {
    return write(43014, {QNString(name), items});
}
int DeviceControllerImpl::getAllLiveVideoLayoutByName(const std::string& name, std::vector<LiveVideoLayout>& out) {
    return read(43005, {QNString(name)}, out);
}

int DeviceControllerImpl::getChannelInfo(int channel, ChannelInfo& out) {
    return readFirst(41259, {ChannelId(channel)}, out, quenor::Result::NotFound);
}
int DeviceControllerImpl::getAllChannelInfo(std::vector<ChannelInfo>& out) { return read(41259, {ChannelId(-1)}, out); }
int DeviceControllerImpl::getAllChannelInfoWithoutChannelId(std::vector<ChannelInfo>& out) {
    return read(41265, {}, out);
}

int DeviceControllerImpl::setChannelAccessParam(int channel, const ChannelAccessParam& item) {
    return write(41251, {ChannelId(channel), std::vector{item}});
}
int DeviceControllerImpl::setAllChannelAccessParam(const std::vector<ChannelAccessParam>& items) {
    return write(41251, {ChannelId(-1), items});
}
int DeviceControllerImpl::updateChannelAccessParam(int channel, const ChannelAccessParam& item) {
    return write(41255, {ChannelId(channel), std::vector{item}});
}
int DeviceControllerImpl::updateAllChannelAccessParam(const std::vector<ChannelAccessParam>& items) {
    return write(41255, {ChannelId(-1), items});
}
int DeviceControllerImpl::getChannelAccessParam(int channel, ChannelAccessParam& out) {
    return readFirst(41257, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::getAllChannelAccessParam(std::vector<ChannelAccessParam>& out) {
    return read(41257, {ChannelId(-1)}, out);
}

int DeviceControllerImpl::setChannelAccessId(int channel) { return write(41253, {std::vector{ChannelId(channel)}}); }
int DeviceControllerImpl::setAllChannelAccessId(const std::vector<int>& channels) {
    return write(41253, {std::vector<ChannelId>(channels.begin(), channels.end())});
}

int DeviceControllerImpl::setCameraName(int channel, const std::string& name) {
    return write(41261, {ChannelId(channel), std::vector{CameraDevice().setChannelId(channel).setCameraName(name)}});
}
// A device without such a camera leaves the name as it is.
int DeviceControllerImpl::getCameraName(int channel, std::string& name) {
    CameraDevice camera;
    camera.setCameraName(name);
    const int result = readFirst(41263, {ChannelId(channel)}, camera, 0);
    if (result == 0) name = camera.getCameraName();
    return result;
}

int DeviceControllerImpl::getAllCameraDevice(std::vector<CameraDevice>& out) {
    return read(41263, {ChannelId(-1)}, out);
}
int DeviceControllerImpl::setAllCameraDevice(const std::vector<CameraDevice>& items) {
    return write(41261, {ChannelId(-1), items});
}

int DeviceControllerImpl::setMonitorParam(const MonitorParam& item) { return write(43001, {item}); }
int DeviceControllerImpl::getMonitorParam(int monitor, MonitorParam& out) {
    return readFirst(43003, {MonitorID(monitor)}, out);
}
int DeviceControllerImpl::getAllMonitorParam(std::vector<MonitorParam>& out) {
    return read(43003, {MonitorID(-1)}, out);
}

int DeviceControllerImpl::setLastPlayLayout(const LastPlayLayout& item) { return write(43007, {item}); }
int DeviceControllerImpl::getLastPlayLayout(LastPlayLayout& out) { return read(43008, {}, out); }

int DeviceControllerImpl::setChannelFlag(int channel, bool on) {
    return write(43703, {ChannelId(channel), QNInterger(on)});
}

int DeviceControllerImpl::getAllChannelStreamParam(std::vector<ChannelStreamParam>& out) {
    return read(45511, {}, out);
}

int DeviceControllerImpl::setHeterlogousOutputParam(const HeterlogousOutputParam& item) { return write(43851, {item}); }
int DeviceControllerImpl::getHeterlogousOutputParam(HeterlogousOutputParam& out) { return read(43853, {}, out); }
int DeviceControllerImpl::queryHeterlogousOutputValue(int& value) {
    return readValue(43855, {}, &QNInterger::getValue, value);
}

int DeviceControllerImpl::setMessageControlUIOperate(const MessageControlUIOperate& item) {
    return traced(write(60101, {item}), bracketedFailureLine, "DeviceControllerImpl::setMessageControlUIOperate", 4049);
}
int DeviceControllerImpl::setOperateLayoutVDRect(int value, const std::vector<OperateLayoutVDRect>& items) {
    return traced(write(60121, {QNInterger(value), items}), bracketedFailureLine,
                  "DeviceControllerImpl::setOperateLayoutVDRect", 4064);
}
int DeviceControllerImpl::setLiveVideoPlayerParam(const LiveVideoPlayerParam& item) {
    return traced(write(60123, {item}), bracketedFailureLine, "DeviceControllerImpl::setLiveVideoPlayerParam", 4077);
}
int DeviceControllerImpl::getLiveVideoRate(int value, std::vector<LiveVideoRate>& out) {
    return traced(read(60125, {QNInterger(value)}, out), bracketedFailureLine, "DeviceControllerImpl::getLiveVideoRate",
                  4092);
}
int DeviceControllerImpl::setRecordChannelPlayback(int value, const RecordChannelPlayback& item) {
    return traced(write(60127, {QNInterger(value), item}), bracketedFailureLine,
                  "DeviceControllerImpl::setRecordChannelPlayback", 4107);
}
int DeviceControllerImpl::setRecordPlaybackParam(const RecordPlaybackParam& item) {
    return traced(write(60129, {item}), bracketedFailureLine, "DeviceControllerImpl::setRecordPlaybackParam", 4120);
}

}  // namespace pelorus
