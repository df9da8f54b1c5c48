#pragma once

#include "vexcore/AVDescription.h"

namespace vexcore {

/// Keeps back what can't be decoded: at the start and after a loss everything up to the next key frame.
class KeyFrameGate {
public:
    bool lets(const AVDescription& frame) {
        open_ = open_ || frame.isKeyFrame();
        return open_;
    }
    /// Something was lost, or the stream begins anew.
    void close() { open_ = false; }
    bool isOpen() const { return open_; }

private:
    bool open_ = false;
};

}  // namespace vexcore
