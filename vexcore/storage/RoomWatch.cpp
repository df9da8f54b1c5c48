#include "vexcore/storage/RoomWatch.h"

#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

constexpr int MostRefused = 3;
constexpr std::int64_t Pause = 60 * quenor::Second;
constexpr std::int64_t Soon = 30 * quenor::Second;  // a file that fails later has had its room

}  // namespace

bool RoomWatch::isOpen() const { return refused_ < MostRefused || quenor::Clock::steady() >= next_; }

bool RoomWatch::enter() {
    const std::int64_t now = quenor::Clock::steady();
    std::int64_t next = next_;
    return refused_ < MostRefused || (now >= next && next_.compare_exchange_strong(next, now + Pause));
}

bool RoomWatch::judge(std::int64_t begin, Takes takes) {
    if (begin == 0) return false;
    const std::int64_t now = quenor::Clock::steady();
    const bool isNew = now - begin < Soon;
    const bool hasRoom = takes == Takes::All || (takes == Takes::Some && !isNew);
    if (hasRoom && begin > lastRefusal_) refused_ = 0;  // not for room from before
    if (takes != Takes::Nothing || !isNew) return false;
    lastRefusal_ = now;
    if (++refused_ != MostRefused) return false;
    next_ = now + Pause;
    return true;
}

}  // namespace vexcore
