#pragma once

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

namespace quenor {

/// Holds a listener that belongs to somebody else. It is called with no lock held, so it may call anything. When `set`
/// returns, none of the old one's calls is running any more, except one that `set` was called from.
template <class Listener>
class ListenerSlot {
public:
    void set(Listener* listener) {
        std::unique_lock guard(mutex_);
        listener_ = listener;
        const auto self = std::this_thread::get_id();
        ended_.wait(guard,
                    [&] { return std::all_of(callers_.begin(), callers_.end(), [&](auto id) { return id == self; }); });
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
