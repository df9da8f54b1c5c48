#include "vexcore/live/AVConsumerList.h"

#include "vexcore/AVData.h"
#include "vexcore/Results.h"

namespace vexcore {

int AVConsumerList::add(IAVConsumer* consumer) {
    if (consumer == nullptr) return Result::NullPointer;
    const std::lock_guard guard(mutex_);
    auto& entry = entries_[consumer->getConsumerId()];
    if (entry) return entry->consumer == consumer ? 0 : Result::InvalidParameter;
    entry = std::make_shared<Entry>();
    entry->consumer = consumer;
    entry->slot.set(consumer);
    return 0;
}

IAVConsumer* AVConsumerList::find(int id) const {
    const std::lock_guard guard(mutex_);
    const auto found = entries_.find(id);
    return found == entries_.end() ? nullptr : found->second->consumer;
}

IAVConsumer* AVConsumerList::remove(int id) {
    Entries::node_type removed;
    {
        const std::lock_guard guard(mutex_);
        removed = entries_.extract(id);
    }
    if (!removed) return nullptr;
    removed.mapped()->slot.set(nullptr);
    return removed.mapped()->consumer;
}

void AVConsumerList::clear() {
    Entries removed;
    {
        const std::lock_guard guard(mutex_);
        removed.swap(entries_);
    }
    for (const auto& [id, entry] : removed) entry->slot.set(nullptr);
}

void AVConsumerList::distribute(const AVData& frame, const std::function<bool()>& goesOn) {
    Entries present;
    {
        const std::lock_guard guard(mutex_);
        present = entries_;
    }
    for (const auto& [id, entry] : present) {
        if (!goesOn()) return;
        entry->slot.call([&](IAVConsumer& consumer) {
            AVData own;  // one consumer may write into the record, and the next one gets the frame as it came
            own = frame;
            if (consumer.consume(&own) == 0) return;
            const std::lock_guard guard(mutex_);
            if (const auto found = entries_.find(id); found != entries_.end() && found->second == entry) {
                entries_.erase(found);
            }
        });
    }
}

}  // namespace vexcore
