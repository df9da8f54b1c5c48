#include "vexcore/AVStreamMulticastAddr.h"
#include "vexcore/AVStreamParam.h"
#include "vexcore/DeviceAVStreamParam.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/DevicePort.h"
#include "vexcore/ROIInfoParam.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/Results.h"
#include "vexcore/SVCStreamParam.h"
#include "vexcore/SnapshotParamEX.h"
#include "vexcore/SourceResolution.h"
#include "vexcore/StreamlInfo.h"
#include "vexcore/TrafficSnapshotPolicy.h"
#include "vexcore/VideoEncodeQuality.h"
#include "vexcore/VideoQuality.h"
#include "vexcore/configure/CopyText.h"
#include "vexcore/messages/ROIQuestion.h"
#include "vexcore/messages/ROISetting.h"
#include "vexcore/messages/StreamURIRequestInfo.h"
#include "vexcore/messages/StreamURIResponseInfo.h"
#include "vexcore/messages/VideoEncodeQualitySetting.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

int setQualities(DeviceCall device, int camera, int imageFormat, const std::vector<VideoEncodeQuality>& qualities) {
    VideoEncodeQualitySetting setting;
    setting.setVideoEncodeQualityList(qualities);
    return device.set(1, {.cameraId = camera, .imageFormatId = imageFormat}, setting);
}

int getQualities(DeviceCall device, int camera, int imageFormat, std::vector<VideoEncodeQuality>& qualities) {
    VideoEncodeQualitySetting setting;
    const int result = device.get(1, {.cameraId = camera, .imageFormatId = imageFormat}, setting);
    if (result == 0) qualities = setting.getVideoEncodeQualityList();
    return result;
}

StreamlInfo makeStreamInfo(int camera, int stream) {
    StreamlInfo info;
    info.setCameraId(camera);
    info.setStreamId(stream);
    return info;
}

}  // namespace

// clang-format off

int RemoteHardwareConfigure::setAVStreamParam(int camera, const std::vector<AVStreamParam>& in) { return device().set(54, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getAVStreamParam(int camera, std::vector<AVStreamParam>& out) { return device().get(54, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAVStreamParam(int camera, int stream, const AVStreamParam& in) { return device().setOne(54, {.cameraId = camera, .reserveValue = {stream}}, in); }
int RemoteHardwareConfigure::getAVStreamParam(int camera, int stream, AVStreamParam& out) { return device().getOne(54, {.cameraId = camera, .reserveValue = {stream}}, out); }
int RemoteHardwareConfigure::setAllAVStreamParam(const std::vector<AVStreamParam>& in) { return device().set(54, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllAVStreamParam(std::vector<AVStreamParam>& out) { return device().get(54, {.cameraId = -1}, out); }
int RemoteHardwareConfigure::setAVStreamMulticastAddr(int camera, const AVStreamMulticastAddr& in) { return device().setOne(84, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getAVStreamMulticastAddr(int camera, AVStreamMulticastAddr& out) { return device().getOne(84, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAllAVStreamMulticastAddr(const std::vector<AVStreamMulticastAddr>& in) { return device().set(84, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllAVStreamMulticastAddr(std::vector<AVStreamMulticastAddr>& out) { return device().get(84, {.cameraId = -1}, out); }
int RemoteHardwareConfigure::getAllDeviceAVStreamParam(std::vector<DeviceAVStreamParam>& out) { return device().get(88, {}, out); }
int RemoteHardwareConfigure::setVideoQuality(int camera, const VideoQuality& in) { return device().set(31, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getVideoQuality(int camera, VideoQuality& out) { return device().get(31, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setVideoEncodeQuality(int camera, const VideoEncodeQuality& in) { return setQualities(device(), camera, in.getImageFormatId(), {in}); }
int RemoteHardwareConfigure::setSourceResolution(int camera, const SourceResolution& in) { return device().setOne(81, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getSourceResolution(int camera, SourceResolution& out) { return device().getOne(81, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAllSourceResolution(const std::vector<SourceResolution>& in) { return device().set(81, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllSourceResolution(std::vector<SourceResolution>& out) { return device().get(81, {.cameraId = -1}, out); }
int RemoteHardwareConfigure::setSVCStreamParam(int camera, int stream, const SVCStreamParam& in) { return device().setOne(122, {.cameraId = camera, .reserveValue = {stream}}, in); }
int RemoteHardwareConfigure::getSVCStreamParam(int camera, int stream, SVCStreamParam& out) { return device().getOne(122, {.cameraId = camera, .reserveValue = {stream}}, out); }
int RemoteHardwareConfigure::setSnapshotParamEX(const SnapshotParamEX& in) { return device().set(69, {}, in); }
int RemoteHardwareConfigure::getSnapshotParamEX(SnapshotParamEX& out) { return device().get(69, {}, out); }
int RemoteHardwareConfigure::setTrafficSnapshotPolicy(const TrafficSnapshotPolicy& in) { return device().set(72, {}, in); }
int RemoteHardwareConfigure::getTrafficSnapshotPolicy(TrafficSnapshotPolicy& out) { return device().get(72, {}, out); }

// clang-format on

int RemoteHardwareConfigure::getVideoEncodeQuality(int camera, int imageFormat, VideoEncodeQuality& quality) {
    std::vector<VideoEncodeQuality> read;
    const int result = getQualities(device(), camera, imageFormat, read);
    return result == 0 ? takeOnly(std::move(read), quality) : result;
}
int RemoteHardwareConfigure::setAllVideoEncodeQuality(int camera, const std::vector<VideoEncodeQuality>& qualities) {
    return setQualities(device(), camera, -1, qualities);
}
int RemoteHardwareConfigure::getAllVideoEncodeQuality(int camera, std::vector<VideoEncodeQuality>& qualities) {
    return getQualities(device(), camera, -1, qualities);
}

int RemoteHardwareConfigure::setROIInfoParam(int camera, int stream, const std::vector<ROIInfoParam>& regions) {
    ROISetting setting;
    setting.setStreamlInfo(makeStreamInfo(camera, stream));
    setting.setROIInfoParamList(regions);
    return device().set(126, {}, setting);
}
int RemoteHardwareConfigure::getROIInfoParam(int camera, int stream, std::vector<ROIInfoParam>& regions) {
    ROIQuestion question;
    question.setStreamlInfo(makeStreamInfo(camera, stream));
    ROISetting answer;
    const int result = device().select(126, {}, question, answer);
    if (result == 0) regions = answer.getROIInfoParamList();
    return result;
}

int RemoteHardwareConfigure::getStreamURI(int camera, int stream, int transferProtocol, char* uri, int size,
                                          int& length) {
    if (!uri) return Result::NullPointer;
    if (!isOpen()) return Result::NotOpen;
    const DeviceInfoEx account = getDeviceInfo();
    const InetAddr address = account.getDeviceAccessAddr();
    std::uint16_t port = account.getRouterMappingRTSPPort();
    if (!account.getRouterMappingEnableFlag()) {
        DevicePort ports;
        if (const int result = getDevicePort(ports)) return result;
        port = ports.getRTSPPort();
    }

    StreamURIRequestInfo request;
    request.setUserName(account.getUserID());
    request.setPassword(account.getPassword());
    request.setCameraID(camera);
    request.setStreamID(stream);
    request.setRtspTransferProtocol(transferProtocol);
    request.setIP(address.getIP());
    request.setPort(port);
    request.setIPProtoVer(address.getIPProtoVer());
    StreamURIResponseInfo answer;
    if (const int result = device().ask(409, request, 410, answer)) return result;
    return copyText(answer.getStreamURI(), uri, size, length);
}

}  // namespace vexcore
