#pragma once

#include <memory>
#include <string>

#include "platform/Export.h"
#include "vexcore/IAVConsumer.h"

namespace vexcore {

class AVDataEX;
class AVFrameData;
class RecordedCamera;

/// Takes the frames of one camera that is recorded, from one thread. A record centre opens it, or RecordPolicyManager.
class VEXCORE_API CMSRecorder : public IAVConsumer {
public:
    CMSRecorder();
    ~CMSRecorder() override;
    CMSRecorder(const CMSRecorder&) = delete;
    CMSRecorder& operator=(const CMSRecorder&) = delete;

    /// Copies the frame and returns at once. It is filed by its time stamp: microseconds since 1970 as a clock on the
    /// wall shows them, not UTC, or it will be found hours off; a transport stream by the time when it comes. -1 when
    /// it is of no use: nobody could decode it, or the recording is closed. -2 (NoRoom) when there is no room for it,
    /// as the disks are too slow.
    int write(const AVFrameData* frame);

    /// Takes a frame as a consumer of a stream: 0 as long as the recording is open, or the stream would leave this
    /// consumer out.
    int consume(AVData* frame) override;
    /// Pictures only.
    int consumeEx(const AVDataEX* frame);

private:
    friend class AVConsumerManager;
    friend class Recorder;
    friend class RecordPolicyManager;
    void setConnection(int code);
    void setOtherDevice(const std::string& id);
    bool wantsAudio() const;

    std::weak_ptr<RecordedCamera> camera_;
};

}  // namespace vexcore
