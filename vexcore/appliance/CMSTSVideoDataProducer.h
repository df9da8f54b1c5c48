#pragma once

#include <string>
#include <vector>

#include "vexcore/AVData.h"

namespace vexcore {

/// Stands in for a camera where none is at hand: one frame that never changes. For a program that tries something
/// without a camera, and would pass the frame on itself; nothing here makes one.
class CMSTSVideoDataProducer {
public:
    CMSTSVideoDataProducer() {
        frame_.setData(bytes_.data(), static_cast<int>(bytes_.size()));
        frame_.setStreamFormat(1);
        frame_.setESStreamType(1);
        frame_.setFrameType(1);
        frame_.setEncoderType(1);
        frame_.setFrameRate(25);
        frame_.setImageWidth(576);
        frame_.setImageHeight(704);
    }

    void setDeviceId(const std::string& id) { deviceId_ = id; }
    std::string getDeviceId() const { return deviceId_; }
    void setCameraId(int id) { cameraId_ = id; }
    int getCameraId() const { return cameraId_; }

    /// Hands the frame to nobody.
    int produce() { return 0; }
    const AVData& frame() const { return frame_; }

private:
    std::string deviceId_;
    int cameraId_ = 1;
    std::vector<char> bytes_ = std::vector<char>(102'400, 'a');
    AVData frame_;
};

}  // namespace vexcore
