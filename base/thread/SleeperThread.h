#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <utility>

#include "base/thread/GThread.h"
#include "platform/ThreadWaker.h"
#include "platform/TimeUnits.h"

namespace quenor {

/// A thread that does what there is to do and then sleeps until it is woken or the time has come that it was told.
class SleeperThread {
public:
    static constexpr std::int64_t Long = MicrosecondsPerHour;

    /// What is done says for how many microseconds there is nothing more.
    SleeperThread(const std::string& name, std::function<std::int64_t()> work)
        : work_(std::move(work)), thread_([this] { return turn(); }, name) {}
    ~SleeperThread() { stop(); }

    bool start() { return thread_.start(); }
    void wake() { waker_.wake(); }
    void stop() {
        stops_ = true;
        waker_.wake();
        thread_.stop();
        stops_ = false;
    }
    /// For work that takes long.
    bool isStopping() const { return stops_; }

private:
    int turn() {
        if (!stops_) waker_.sleep(std::min(work_(), Long));
        return 0;
    }

    const std::function<std::int64_t()> work_;
    std::atomic<bool> stops_{false};
    ThreadWaker waker_;
    GThread thread_;
};

}  // namespace quenor
