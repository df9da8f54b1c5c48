#pragma once

#include <vector>

#include "vexcore/AVData.h"
#include "vexcore/media/ESToTSPackager.h"
#include "vexcore/media/FrameInfoHead.h"

namespace vexcore {

/// Makes single frames pieces of a transport stream: written one after another, they are a file that players open.
class TSFramePacker {
public:
    /// The frame becomes such a piece if it isn't one; its bytes stay until the next one. Result::WrongEnvironment for
    /// what such a stream can't hold.
    int pack(AVData& frame);
    /// Whether pictures came; sound is only beside them then.
    bool hasPictures() const { return hasPictures_; }

private:
    ESToTSPackager packager_;
    char infoHead_[FrameInfoHead::Length] = {};
    bool hasPictures_ = false;
    std::vector<unsigned char> packed_;
};

}  // namespace vexcore
