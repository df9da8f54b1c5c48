#pragma once

#include <utility>

#include "vexcore/CMSRecorder.h"
#include "vexcore/RemoteCamera3.h"

namespace vexcore {

/// Connects one camera to its recording, again and again.
class Recorder : private IAVDataListener, private IMessageListener {
public:
    Recorder(const DeviceInfoEx& device, int cameraId, int streamId) : camera_(device, cameraId, streamId) {
        camera_.setAutoConnectFlag(true);
        camera_.setAVDataListener(this);
        camera_.setMessageListener(this);
    }
    ~Recorder() override { camera_.close(); }

    CMSRecorder& target() { return target_; }
    int open() { return camera_.open(); }

private:
    int onAVData(const AVFrameData* frame) override {
        target_.write(frame);
        if (const bool wants = target_.wantsAudio(); std::exchange(hasAudio_, wants) != wants) camera_.wantAudio(wants);
        return 0;  // or the stream would end
    }
    int onMessage(const char*, int, int code) override {
        target_.setConnection(code);
        if (code == 0) target_.setOtherDevice(camera_.getOtherDeviceId());
        return 0;
    }

    bool hasAudio_ = false;
    CMSRecorder target_;
    RemoteCamera3 camera_;
};

}  // namespace vexcore
