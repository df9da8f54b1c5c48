/*
 * Brings a stream's sound to the state that is wanted without holding up the caller. tend compares
 * isWanted_ with isOn_ and starts one errand at a time, which stores the answer under the same
 * mutex. A failure puts nextTry_ ten seconds ahead; want and begin can clear that wait.
 */
#include "vexcore/live/SoundSwitch.h"

#include "base/thread/WithinMemory.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

std::int64_t later() {
    constexpr std::int64_t beforeAnotherTry = 10 * quenor::Second;
    return quenor::Clock::steady() + beforeAnotherTry;
}

}  // namespace

void SoundSwitch::want(bool on, bool wasRefused) {
    const std::lock_guard guard(mutex_);
    isWanted_ = on;
    nextTry_ = wasRefused ? later() : 0;
}

void SoundSwitch::begin() {
    const std::lock_guard guard(mutex_);
    isOn_ = false;
    nextTry_ = 0;
}

void SoundSwitch::tend(const std::function<int(bool)>& turn) {
    const std::lock_guard guard(mutex_);
    if (isAsked_ || isWanted_ == isOn_ || quenor::Clock::steady() < nextTry_) return;
    // The lock is held until isAsked_ is set, so that a quick errand, which needs it for its
    // answer, can't clear the flag too early.
    isAsked_ = errands_.start("Sound", [this, turn, on = isWanted_] {
        const int result = quenor::withinMemory("a camera's sound", [&] { return turn(on); });
        const std::lock_guard answered(mutex_);
        isAsked_ = false;
        if (result == 0) {
            // What was asked for, not isWanted_, which may have changed meanwhile; the next tend
            // sees the difference and asks again.
            isOn_ = on;
        } else {
            nextTry_ = later();
        }
    });
    if (!isAsked_) nextTry_ = later();
}

}  // namespace vexcore
