#pragma once

#include <cstdint>
#include <functional>
#include <mutex>

#include "base/thread/Errands.h"

namespace vexcore {

/// Turns a stream's sound on and off as it is wanted, beside the thread that reads pictures. A device that refuses, or
/// doesn't answer, is asked again ten seconds later.
class SoundSwitch {
public:
    /// Any thread may say so. With `wasRefused` the device has just been asked, in vain.
    void want(bool on, bool wasRefused = false);

    // The rest is for the thread that reads pictures.

    /// A stream begins without sound.
    void begin();
    /// Has `turn` ask the device when that is due, and doesn't wait for it.
    void tend(const std::function<int(bool)>& turn);
    /// Once the stream is closed, so that whoever asks has his answer.
    void end() { errands_.join(); }

private:
    std::mutex mutex_;  // for moments
    bool isWanted_ = false;
    bool isOn_ = false;
    bool isAsked_ = false;  // the device, just now
    std::int64_t nextTry_ = 0;

    quenor::Errands errands_;
};

}  // namespace vexcore
