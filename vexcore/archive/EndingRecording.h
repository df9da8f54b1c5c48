#pragma once

#include "vexcore/archive/RecordChoice.h"

namespace vexcore {

/// Lives while a camera's recording has ended and its last pictures are still on their way to the disk. Whoever wants
/// to delete recordings waits for it: until then, their file is in use.
class EndingRecording {
public:
    explicit EndingRecording(const RecordSource& camera);
    ~EndingRecording();
    EndingRecording(const EndingRecording&) = delete;
    EndingRecording& operator=(const EndingRecording&) = delete;

    /// Returns when none of these cameras has one, at whatever address, or after 5 seconds.
    static void await(CameraChoice cameras);

private:
    const RecordSource camera_;
};

}  // namespace vexcore
