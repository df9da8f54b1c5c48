#pragma once

#include <thread>

namespace quenor {

/// Keeps threads from waiting for one another for ever, as when each of two listeners closes the other one's camera.
/// Of threads that would, the last one doesn't wait. Both calls happen under the lock of what is awaited.
class WaitCircles {
public:
    /// For the calling thread, before it waits until `other` has done with `what`, and again each time it is woken.
    /// False when `other` is this thread, or waits for it, if only by way of further ones.
    static bool mayWait(std::thread::id other, const void* what);
    /// The calling thread has done with it.
    static void hasDone(const void* what);
};

}  // namespace quenor
