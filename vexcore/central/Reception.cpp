#include "vexcore/central/Reception.h"

#include <utility>

namespace vexcore {

void Reception::Signal::end() {
    isEnding = true;
    ended.wake();
    changed.wake();
}

Reception::Reception(std::string name, std::size_t mostWaiting)
    : name_(std::move(name)), deliveries_(name_ + "Calls", mostWaiting, {signal_, &signal_->changed}) {}

int Reception::open(const std::function<int()>& begin, std::function<void()> read) {
    if (reader_.isRunning()) return -11;
    int result = deliveries_.start();
    if (result == 0) result = begin();
    if (result == 0) {
        const auto prepare = [this] {
            signal_->isEnding = false;
            signal_->ended.reset();
        };
        result = reader_.start(name_, {prepare, std::move(read), [signal = signal_] { signal->end(); }});
    }
    if (result != 0 && !reader_.isRunning()) deliveries_.stop();
    return result;
}

void Reception::close() {
    reader_.stop();
    deliveries_.stop();
}

}  // namespace vexcore
