#pragma once

#include <memory>
#include <string>

#include "platform/Export.h"

namespace vexcore {

class AVFrameData;
class RecordedCamera;

/// Takes the frames of one camera that is recorded, from one thread. A record centre opens it.
class VEXCORE_API CMSRecorder {
public:
    CMSRecorder();
    ~CMSRecorder();
    CMSRecorder(const CMSRecorder&) = delete;
    CMSRecorder& operator=(const CMSRecorder&) = delete;

    /// Copies the frame and returns at once. It is filed by its time stamp: microseconds since 1970 as a clock on the
    /// wall shows them, not UTC, or it will be found hours off; a transport stream by the time when it comes. -1 when
    /// it is of no use: nobody could decode it, or the recording is closed. -2 when there is no room for it, as the
    /// disks are too slow.
    int write(const AVFrameData* frame);

private:
    friend class CMSRecordCenter;
    friend class Recorder;
    void setConnection(int code);
    void setOtherDevice(const std::string& id);
    bool wantsAudio() const;

    std::weak_ptr<RecordedCamera> camera_;
};

}  // namespace vexcore
