#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <string>

#include "platform/PollWaker.h"
#include "vexcore/session/Worker.h"

namespace vexcore {

/// Calls an application's listeners one after the other on a thread of their own, so that one that takes its time
/// delays nothing but later calls. From within a call the application may end the object that this belongs to, so a
/// call holds all that it needs.
///
/// Calls come from sources, which take turns: whoever has much to say waits alone. A source has no more calls waiting
/// than there is room left, so nobody finds the queue full because of others.
class Deliveries {
public:
    using Source = const void*;

    /// So many calls of one source may wait alone, and of all together twice as many. Whoever adds calls asks first
    /// whether the source is full; `reader` is woken once half of those that filled it have gone.
    Deliveries(std::string threadName, std::size_t limit, std::shared_ptr<quenor::PollWaker> reader);
    ~Deliveries() { stop(); }

    /// 0, or Result::NoThread without a thread.
    int start();
    void add(Source source, std::function<void()> call);
    bool isFull(Source source) const;
    /// Forgets what waits, and waits for the call under way unless this is called from it.
    void stop();

private:
    struct Queue;

    const std::string threadName_;
    const std::shared_ptr<Queue> queue_;
    Worker worker_;
};

}  // namespace vexcore
