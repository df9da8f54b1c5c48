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

    /// A frame is filed by its time stamp: microseconds since 1970 on the recorder's clock on the wall, not UTC, or it
    /// will be found hours off. One that holds a transport stream is filed by the time when it comes.
    /// Copies the frame and returns at once. -1 when it is of no use: nobody could decode it, or the recording is
    /// closed. -2 when there is no room for it, as the disks are too slow.
    int write(const AVFrameData* frame);

private:
    friend class CMSRecordCenter;
    friend class Recorder;
    void setConnection(int code);
    void setOtherDevice(const std::string& id);

    std::weak_ptr<RecordedCamera> camera_;
};

}  // namespace vexcore
