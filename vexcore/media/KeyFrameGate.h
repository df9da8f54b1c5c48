#pragma once

#include <atomic>

#include "vexcore/AVDescription.h"

namespace vexcore {

/// Keeps back what can't be decoded: at the start and after a loss everything up to the next key frame.
class KeyFrameGate {
public:
    explicit KeyFrameGate(bool isOpen = false) : open_(isOpen) {}

    bool lets(const AVDescription& frame) {
        if (frame.isKeyFrame()) open_ = true;
        return open_;
    }
    /// Something was lost, or the stream begins anew. Any thread may say so.
    void close() { open_ = false; }
    bool isOpen() const { return open_; }

private:
    std::atomic<bool> open_;
};

}  // namespace vexcore
