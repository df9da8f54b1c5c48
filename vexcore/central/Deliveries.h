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
class Deliveries {
public:
    /// Whoever adds calls asks first whether the queue is full; `reader` is woken once half of it has gone.
    Deliveries(std::string threadName, std::size_t limit, std::shared_ptr<quenor::PollWaker> reader);
    ~Deliveries() { stop(); }

    /// 0, or -12 without a thread.
    int start();
    void add(std::function<void()> call);
    bool isFull() const;
    /// Forgets what waits, and waits for the call under way unless this is called from it.
    void stop();

private:
    struct Queue;

    const std::string threadName_;
    const std::shared_ptr<Queue> queue_;
    Worker worker_;
};

}  // namespace vexcore
