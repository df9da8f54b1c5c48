#pragma once

#include <algorithm>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <new>
#include <thread>
#include <vector>

#include "base/log/DebugPrinter.h"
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
        const std::uint64_t present = ++number_;
        const auto mustEnd = [=, this](const Call& call) {  // those of the new one may go on for ever
            return call.listener < present && WaitCircles::mayWait(call.thread, this);
        };
        while (std::any_of(calls_.begin(), calls_.end(), mustEnd)) ended_.wait(guard);
    }

    /// Does nothing without a listener.
    template <class Use>
    void call(Use use) {
        Listener* listener = nullptr;
        Call own{std::this_thread::get_id()};
        {
            const std::lock_guard guard(mutex_);
            if (listener_ == nullptr) return;
            listener = listener_;
            own.listener = number_;
            calls_.push_back(own);
        }
        struct End {
            ~End() {
                const std::lock_guard guard(slot.mutex_);
                slot.calls_.erase(std::find(slot.calls_.begin(), slot.calls_.end(), own));
                WaitCircles::hasDone(&slot);
                slot.ended_.notify_all();
            }
            ListenerSlot& slot;
            const Call own;
        } end{*this, own};
        try {
            use(*listener);
        } catch (const std::bad_alloc&) {
            throw;       // whoever serves many knows what to do
        } catch (...) {  // it would end a thread that others need
            DebugPrinter::print(1, "A listener has thrown an exception\n");
        }
    }

private:
    struct Call {
        std::thread::id thread;
        std::uint64_t listener = 0;  // whose call it is, by number
        bool operator==(const Call&) const = default;
    };

    std::mutex mutex_;
    std::condition_variable ended_;
    Listener* listener_ = nullptr;
    std::uint64_t number_ = 0;  // of the present listener
    std::vector<Call> calls_;
};

}  // namespace quenor
