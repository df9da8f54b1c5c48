#include <iterator>
#include <utility>

#include "vexcore/AVStreamAbility.h"
#include "vexcore/CameraExAbility.h"
#include "vexcore/DeviceAbility.h"
#include "vexcore/NVRDeviceAbility.h"
#include "vexcore/ROIAbility.h"
#include "vexcore/TimeZoneAbility.h"
#include "vexcore/VideoExAbility.h"
#include "vexcore/domain/FindRecord.h"

namespace vexcore {

void EncoderAbility::addBitRateType(int type) { BitRateTypeList_.push_back(type); }

void CameraAbility::addEncoderAbility(const EncoderAbility& ability) { EncoderAbilityList_.push_back(ability); }

void CameraAbility::addMotionDetectionAbility(const MotionDetectionAbility& ability) {
    MotionDetectionAbilityList_.push_back(ability);
}

bool CameraAbility::findEncoderAbility(int imageFormat, int videoSystem, EncoderAbility& found) const {
    const auto keys = [](const EncoderAbility& ability) {
        return std::pair(ability.getImageFormatId(), ability.getVideoSystem());
    };
    return findRecord(EncoderAbilityList_, std::pair(imageFormat, videoSystem), keys, found);
}

bool CameraAbility::findEncoderAbility(int videoSystem, std::vector<EncoderAbility>& found) const {
    std::ranges::copy_if(EncoderAbilityList_, std::back_inserter(found),
                         [&](const EncoderAbility& ability) { return ability.getVideoSystem() == videoSystem; });
    return true;
}

bool CameraAbility::findMotionDetectionAbility(int imageFormat, MotionDetectionAbility& found) const {
    return findRecord(MotionDetectionAbilityList_, imageFormat, &MotionDetectionAbility::getImageFormatId, found);
}

int VideoAbility::getCameraNum() const { return static_cast<int>(CameraAbilityList_.size()); }

void VideoAbility::addCameraAbility(const CameraAbility& camera) { CameraAbilityList_.push_back(camera); }

bool VideoAbility::findCameraAbility(int camera, CameraAbility& found) const {
    return findRecord(CameraAbilityList_, camera, &CameraAbility::getCameraId, found);
}

bool DeviceAbility::findEncoderAbility(int camera, int imageFormat, int videoSystem, EncoderAbility& found) const {
    CameraAbility ability;
    return VideoAbility_.findCameraAbility(camera, ability) &&
           ability.findEncoderAbility(imageFormat, videoSystem, found);
}

bool VideoEncoderAbility::findVideoResolutionAbility(const VideoResolution& size, VideoResolutionAbility& found) const {
    const auto sizeOf = [](const VideoResolution& resolution) {
        return std::pair(resolution.getVideoHeight(), resolution.getVideoWidth());
    };
    const auto key = [&](const VideoResolutionAbility& ability) { return sizeOf(ability.getVideoResolution()); };
    return findRecord(VideoResolutionAbilityList_, sizeOf(size), key, found);
}

void AVStreamAttributeAbility::getFrameSkipIntervalList(std::vector<int>& intervals) const {
    intervals = FrameSkipIntervalList_;
}

void AVStreamAttributeAbility::getSVCStreamIDList(std::vector<int>& streams) const { streams = SVCStreamIDList_; }

bool AVStreamAbility::findStreamEncodeAbility(int encoder, StreamEncodeAbility& found) const {
    return findRecord(StreamEncodeAbilityList_, encoder, &StreamEncodeAbility::getEncoderType, found);
}

bool CameraExAbility::findAVStreamAbility(int stream, AVStreamAbility& found) const {
    return findRecord(AVStreamAbilityList_, stream, &AVStreamAbility::getStreamId, found);
}

bool VideoExAbility::findCameraExAbility(int camera, CameraExAbility& found) const {
    return findRecord(CameraExAbilityList_, camera, &CameraExAbility::getCameraId, found);
}

bool VideoExAbility::findVideoEncoderAbility(int encoder, VideoEncoderAbility& found) const {
    return findRecord(VideoEncoderAbilityList_, encoder, &VideoEncoderAbility::getEncoderType, found);
}

bool VideoExAbility::findSourceResolutionAbility(int videoSystem, SourceResolutionAbility& found) const {
    const auto key = [](const SourceResolutionAbility& ability) { return ability.getVideoSystem().getVideoSystemId(); };
    return findRecord(SourceResolutionAbilityList_, videoSystem, key, found);
}

bool NVRDeviceAbility::getFileSystemAbility(int diskType, FileSystemAbility& found) const {
    return findRecord(FileSystemAbilityList_, diskType, &FileSystemAbility::getDiskType, found);
}

int TimeZoneAbility::getInt() const { return 0; }

}  // namespace vexcore
