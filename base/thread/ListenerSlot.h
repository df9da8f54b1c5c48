#pragma once

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "base/thread/WaitCircles.h"

namespace quenor {

/// Holds a listener that belongs to somebody else. It is called with no lock held, so it may call anything. When `set`
/// returns, none of the old one's calls is running any more, except one that `set` was called from and one that waits
/// for that one itself.
template <class Listener>
class ListenerSlot {
public:
    void set(Listener* listener) {
        std::unique_lock guard(mutex_);
        listener_ = listener;
        const auto mustEnd = [this](std::thread::id caller) { return WaitCircles::mayWait(caller, this); };
        while (std::any_of(callers_.begin(), callers_.end(), mustEnd)) ended_.wait(guard);
    }

    /// Does nothing without a listener.
    template <class Call>
    void call(Call call) {
        Listener* listener = nullptr;
        {
            const std::lock_guard guard(mutex_);
            if (listener_ == nullptr) return;
            listener = listener_;
            callers_.push_back(std::this_thread::get_id());
        }
        struct End {
            ~End() {
                const std::lock_guard guard(slot.mutex_);
                slot.callers_.erase(std::find(slot.callers_.begin(), slot.callers_.end(), std::this_thread::get_id()));
                WaitCircles::hasDone(&slot);
                slot.ended_.notify_all();
            }
            ListenerSlot& slot;
        } end{*this};
        call(*listener);
    }

private:
    std::mutex mutex_;
    std::condition_variable ended_;
    Listener* listener_ = nullptr;
    std::vector<std::thread::id> callers_;
};

}  // namespace quenor
