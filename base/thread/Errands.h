#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <mutex>
#include <string>

#include "platform/Thread.h"

namespace quenor {

/// Short tasks side by side, each on a thread of its own, so that a device that doesn't answer delays no other. A task
/// must end by itself or on a sign from whoever started it.
class Errands {
public:
    ~Errands() { join(); }

    /// False when the system has no thread to give, or no memory for one.
    bool start(const std::string& name, std::function<void()> task);
    /// Waits for all that were started.
    void join();

private:
    struct Errand {
        std::atomic<bool> isDone{false};
        Thread thread;
    };

    std::mutex mutex_;
    std::list<Errand> errands_;
};

}  // namespace quenor
