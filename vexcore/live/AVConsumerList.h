#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>

#include "base/thread/ListenerSlot.h"
#include "vexcore/IAVConsumer.h"

namespace vexcore {

/// Who gets the frames of a stream, in the order of their ids. They belong to the application and are called with no
/// lock held, so that they may add and remove consumers, themselves too. Once a consumer was removed, none of its calls
/// is running any more, except one that removed it.
class AVConsumerList {
public:
    /// Result::NullPointer for none, Result::InvalidParameter when another consumer has its id.
    int add(IAVConsumer* consumer);
    IAVConsumer* find(int id) const;
    /// Gives back who had the id, or null.
    IAVConsumer* remove(int id);
    void clear();

    /// Stops in between when it shall not go on. Whoever answers anything but 0 is removed.
    void distribute(const AVData& frame, const std::function<bool()>& goesOn);

private:
    struct Entry {
        IAVConsumer* consumer;
        quenor::ListenerSlot<IAVConsumer> slot;
    };
    using Entries = std::map<int, std::shared_ptr<Entry>>;

    mutable std::mutex mutex_;  // for moments
    Entries entries_;
};

}  // namespace vexcore
