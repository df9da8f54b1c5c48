#include "vexcore/media/TSDataQueue.h"

#include <utility>

#include "platform/TimeUnits.h"

namespace vexcore {

bool TSDataQueue::push(Bytes piece) {
    const std::lock_guard guard(mutex_);
    if (queued_.size() >= Slots) return false;
    Slot slot;
    if (!unused_.empty()) {
        slot = std::move(unused_.back());
        unused_.pop_back();
    }
    slot.assign(piece.begin(), piece.end());
    queued_.push_back(std::move(slot));
    arrived_.wake();
    return true;
}

std::optional<Bytes> TSDataQueue::front() {
    while (true) {
        {
            const std::lock_guard guard(mutex_);
            if (closed_) return std::nullopt;
            if (!queued_.empty()) return Bytes(queued_.front());
        }
        arrived_.sleep(quenor::MicrosecondsPerHour);
    }
}

void TSDataQueue::pop() {
    const std::lock_guard guard(mutex_);
    if (queued_.empty()) return;
    unused_.push_back(std::move(queued_.front()));
    queued_.pop_front();
}

void TSDataQueue::close() {
    const std::lock_guard guard(mutex_);
    closed_ = true;
    arrived_.wake();
}

void TSDataQueue::open() {
    const std::lock_guard guard(mutex_);
    closed_ = false;
}

void TSDataQueue::clear() {
    const std::lock_guard guard(mutex_);
    queued_.clear();
    unused_.clear();
}

void TSDataQueue::clearBehindFront() {
    const std::lock_guard guard(mutex_);
    if (queued_.size() > 1) queued_.erase(queued_.begin() + 1, queued_.end());
}

}  // namespace vexcore
