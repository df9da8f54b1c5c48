#include "vexcore/storage/AnswerWatch.h"

#include <utility>

#include "platform/Clock.h"

namespace vexcore {

AnswerWatch::Waiting::Waiting(AnswerWatch& watch) : watch_(watch), begin_(quenor::Clock::steady()) {
    const std::lock_guard guard(watch_.mutex_);
    next_ = std::exchange(watch_.newest_, this);
    if (next_ == nullptr) watch_.lastSign_ = begin_;
}

AnswerWatch::Waiting::~Waiting() {
    const std::lock_guard guard(watch_.mutex_);
    Waiting** place = &watch_.newest_;
    while (*place != this) place = &(*place)->next_;
    *place = next_;
    watch_.lastSign_ = quenor::Clock::steady();
}

bool AnswerWatch::isHanging() const {
    const std::lock_guard guard(mutex_);
    return newest_ != nullptr && quenor::Clock::steady() - lastSign_ > LongestWait;
}

bool AnswerWatch::holdsSomebodyUp() const {
    const std::lock_guard guard(mutex_);
    const std::int64_t now = quenor::Clock::steady();
    const Waiting* wait = newest_;
    while (wait != nullptr && now - wait->begin_ <= LongestWait) wait = wait->next_;
    return wait != nullptr;
}

}  // namespace vexcore
