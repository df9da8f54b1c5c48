#include "vexcore/central/Reception.h"

#include <utility>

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
    int result = signal_->open() ? deliveries_.start() : Result::CannotMakeSocket;
    if (result == 0) result = begin();
    if (result == 0) {
        const auto prepare = [this] {
            signal_->isEnding = false;
            signal_->ended.reset();
        };
        result = reader_.start(name_, {prepare, std::move(read), [signal = signal_] { signal->end(); }});
    }
    {
        const std::lock_guard guard(mutex_);
        isOpening_ = false;
        if (result != 0) ++closing_;
        opened_.notify_all();
    }
    if (result != 0) end();
    return result;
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
