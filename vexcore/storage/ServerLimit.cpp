#include "vexcore/storage/ServerLimit.h"

#include <algorithm>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr std::int64_t Pause = 60 * Second;  // until a server that refused everything is tried again
constexpr std::int64_t Sure = 2 * Second;    // cameras hold their pictures for five in any case
constexpr std::int64_t Apart = 10 * Second;  // refusals that have nothing to do with one another

}  // namespace

bool ServerLimit::isClosed() const { return quenor::Clock::steady() < nextTry_; }

void ServerLimit::accept() {
    const std::lock_guard guard(mutex_);
    full_.clear();
}

/// Many servers say the same when they are full and when a transfer broke. Only full ones go on refusing a camera that
/// tries again each second, whatever little pieces of others they still take.
bool ServerLimit::goesOn(const std::string& camera, std::int64_t now) {
    Refusals& refusals = refusals_[camera];
    if (now - refusals.last > Apart) refusals.first = now;
    refusals.last = now;
    return now - refusals.first >= Sure;
}

/// The server is full when it says so, or when it answers, has made the file and takes none of its bytes, for seconds.
/// If the same happens to a camera again after recordings have made room, something else is wrong there, and no other
/// recording should go for it.
bool ServerLimit::isReachedBy(const Refusal& refusal, std::int64_t recorded, std::int64_t fileSize) {
    const std::lock_guard guard(mutex_);
    // Where a quota is reached, some servers delete the whole file: another try would cost the next one.
    if (refusal.saysFull && refusal.taken > 0 && refusal.left == 0) costsFiles_ = true;
    if (refusal.left > 0 && !refusal.saysFull) {
        refusals_.erase(refusal.camera);
        return false;
    }
    const std::int64_t now = quenor::Clock::steady();
    if (!refusal.saysFull && !goesOn(refusal.camera, now)) return false;
    since_ = now;
    if (!full_.insert(refusal.camera).second) {
        nextTry_ = now + Pause;
        return false;
    }
    isKnown_ = true;
    // Each camera that is refused needs room for the file that it is writing while others begin theirs.
    bytes_ = std::max<std::int64_t>(std::min<std::int64_t>(bytes_, recorded) - fileSize, 0);
    return true;
}

void ServerLimit::tryAgain(bool isRoomNeeded) {
    const std::lock_guard guard(mutex_);
    const std::int64_t pause = isRoomNeeded ? Pause : quenor::MicrosecondsPerDay;
    if ((costsFiles_ && !isRoomNeeded) || quenor::Clock::steady() - since_ < pause) return;
    bytes_ = Unlimited;
    full_.clear();
}

}  // namespace vexcore
