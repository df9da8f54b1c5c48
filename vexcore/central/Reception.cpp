#include "vexcore/central/Reception.h"

#include <utility>

#include "base/thread/WithinMemory.h"
#include "vexcore/Results.h"

namespace vexcore {

void Reception::Signal::end() {
    isEnding = true;
    ended.wake();
    changed.wake();
}

Reception::Reception(std::string name, std::size_t mostWaiting)
    : name_(std::move(name)), deliveries_(name_ + "Calls", mostWaiting, {signal_, &signal_->changed}) {}

int Reception::open(const std::function<int()>& begin, std::function<void()> read) {
    {
        const std::lock_guard guard(mutex_);
        if (isOpening_ || closing_ > 0 || reader_.isRunning()) return Result::RunsAlready;
        isOpening_ = true;
    }
    int result = Result::NoThread;  // unless there is memory
    quenor::withinMemory("a reception", [&] { result = start(begin, std::move(read)); });
    {
        const std::lock_guard guard(mutex_);
        isOpening_ = false;
        if (result != 0) ++closing_;
        opened_.notify_all();
    }
    if (result != 0) end();
    return result;
}

int Reception::start(const std::function<int()>& begin, std::function<void()> read) {
    if (!signal_->open()) return Result::CannotMakeSocket;
    if (const int result = deliveries_.start()) return result;
    if (const int result = begin()) return result;
    const auto prepare = [this] {
        signal_->isEnding = false;
        signal_->ended.reset();
    };
    return reader_.start(name_, {prepare, std::move(read), [signal = signal_] { signal->end(); }});
}

void Reception::close() {
    {
        std::unique_lock lock(mutex_);
        ++closing_;
        opened_.wait(lock, [this] { return !isOpening_; });
    }
    end();
}

void Reception::end() {
    reader_.stop();
    deliveries_.stop();
    const std::lock_guard guard(mutex_);
    --closing_;
}

}  // namespace vexcore
