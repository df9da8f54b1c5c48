#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "platform/PollWaker.h"
#include "vexcore/central/Deliveries.h"
#include "vexcore/session/Worker.h"

namespace vexcore {

/// What every object has that hears devices for an application: a thread that reads and never waits for a listener, and
/// one that calls the listeners. Calls that wait are counted; when there are too many, the reader leaves the rest where
/// it is.
class Reception {
public:
    Reception(std::string name, std::size_t mostWaiting);
    ~Reception() { close(); }

    /// `begin` makes ready, and its result counts. `read` runs until isEnding(); it holds all that it needs. 0,
    /// Result::RunsAlready while it is open or another thread still closes it, Result::NoThread without a thread, or
    /// Result::CannotMakeSocket without a descriptor.
    int open(const std::function<int()>& begin, std::function<void()> read);
    /// Waits for both threads, unless a listener's call does this: its thread then ends behind it.
    void close();

    // For the reading thread.

    /// Ready when something may have changed: a listener has made room for more calls, this ends, or who has it wakes
    /// the reader for something of his own. The reader resets it.
    quenor::PollWaker& getWaker() { return signal_->changed; }
    /// Ready from the end on.
    const quenor::PollWaker& getEnd() const { return signal_->ended; }
    bool isEnding() const { return signal_->isEnding; }
    /// `source` is who the calls come from, where there are several.
    bool isFull(Deliveries::Source source = nullptr) const { return deliveries_.isFull(source); }
    void add(std::function<void()> call, Deliveries::Source source = nullptr) {
        deliveries_.add(source, std::move(call));
    }

private:
    struct Signal {
        quenor::PollWaker changed{quenor::PollWaker::Closed()}, ended{quenor::PollWaker::Closed()};
        std::atomic<bool> isEnding{false};

        bool open() { return changed.open() && ended.open(); }
        void end();
    };

    int start(const std::function<int()>& begin, std::function<void()> read);
    void end();

    const std::string name_;
    const std::shared_ptr<Signal> signal_ = std::make_shared<Signal>();
    Deliveries deliveries_;
    Worker reader_;

    // Otherwise a close could wait for what an open of another thread has just begun anew, or end one half of it.
    std::mutex mutex_;  // for moments
    std::condition_variable opened_;
    bool isOpening_ = false;
    int closing_ = 0;
};

}  // namespace vexcore
