#include "base/thread/WaitCircles.h"

#include <cstddef>
#include <map>
#include <mutex>
#include <new>

#include "base/thread/WithinMemory.h"

namespace quenor {
namespace {

struct Wait {
    std::thread::id other;
    const void* what;
};

struct Waits {
    std::mutex mutex;
    std::map<std::thread::id, Wait> ofThreads;  // each waits for one at a time, and no circle is among them
};

/// Never destroyed, since threads may wait while the process ends. It takes no memory, since whoever closes something
/// comes here first.
Waits& allWaits() {
    alignas(Waits) static std::byte room[sizeof(Waits)];
    static Waits* const all = new (room) Waits;
    return *all;
}

}  // namespace

bool WaitCircles::mayWait(std::thread::id other, const void* what) {
    const std::thread::id self = std::this_thread::get_id();
    Waits& waits = allWaits();
    const std::lock_guard guard(waits.mutex);
    waits.ofThreads.erase(self);
    for (std::thread::id last = other;;) {
        if (last == self) return false;
        const auto next = waits.ofThreads.find(last);
        if (next == waits.ofThreads.end()) break;
        last = next->second.other;
    }
    withinMemory("a wait", [&] { waits.ofThreads[self] = {other, what}; });  // without, a circle may be overlooked
    return true;
}

void WaitCircles::hasDone(const void* what) {
    const std::thread::id self = std::this_thread::get_id();
    Waits& waits = allWaits();
    const std::lock_guard guard(waits.mutex);
    std::erase_if(waits.ofThreads,
                  [&](const auto& wait) { return wait.second.other == self && wait.second.what == what; });
}

}  // namespace quenor
