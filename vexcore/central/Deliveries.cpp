#include "vexcore/central/Deliveries.h"

#include <condition_variable>
#include <deque>
#include <list>
#include <mutex>
#include <unordered_map>
#include <utility>

#include "base/thread/WithinMemory.h"

namespace vexcore {

struct Deliveries::Queue {
    struct Waiting {
        std::deque<std::function<void()>> calls;
        std::size_t goesOnAt = 0;  // once no more than these are left
        bool isFull = false;
    };

    Queue(std::size_t most, std::shared_ptr<quenor::PollWaker> waker) : limit(2 * most), reader(std::move(waker)) {}

    std::function<void()> take();
    void work();
    void stop();

    const std::size_t limit;
    const std::shared_ptr<quenor::PollWaker> reader;
    std::mutex mutex;  // for moments
    std::condition_variable changed;
    std::unordered_map<Source, Waiting> waiting;  // those that have calls
    std::list<Source> turns;                      // the same, the next one first
    std::size_t count = 0;
    bool isStopped = true;
    bool isWorking = false;
};

std::function<void()> Deliveries::Queue::take() {
    const auto known = waiting.find(turns.front());
    Waiting& its = known->second;
    std::function<void()> call = std::move(its.calls.front());
    its.calls.pop_front();
    --count;
    if (its.isFull && its.calls.size() <= its.goesOnAt) {
        its.isFull = false;
        reader->wake();
    }
    if (its.calls.empty()) {
        waiting.erase(known);
        turns.pop_front();
    } else {
        turns.splice(turns.end(), turns, turns.begin());  // which takes no memory
    }
    return call;
}

void Deliveries::Queue::work() {
    for (;;) {
        std::function<void()> call;
        {
            std::unique_lock lock(mutex);
            changed.wait(lock, [this] { return isStopped || !turns.empty(); });
            if (isStopped) {
                isWorking = false;
                return;
            }
            call = take();
        }
        quenor::withinMemory("a listener", call);
    }
}

void Deliveries::Queue::stop() {
    std::unordered_map<Source, Waiting> forgotten;
    const std::lock_guard guard(mutex);
    isStopped = true;
    forgotten.swap(waiting);
    turns.clear();
    count = 0;
    changed.notify_all();
}

Deliveries::Deliveries(std::string threadName, std::size_t limit, std::shared_ptr<quenor::PollWaker> reader)
    : threadName_(std::move(threadName)), queue_(std::make_shared<Queue>(limit, std::move(reader))) {}

int Deliveries::start() {
    {
        const std::lock_guard guard(queue_->mutex);
        queue_->isStopped = false;
        if (queue_->isWorking) return 0;  // stopped and started within one call, the thread goes on behind it
    }
    const auto prepare = [this] {
        const std::lock_guard guard(queue_->mutex);
        queue_->isStopped = false;
        queue_->isWorking = true;
    };
    worker_.stop();  // the one before may still be on its way out
    const int result =
        worker_.start(threadName_, {prepare, [queue = queue_] { queue->work(); }, [queue = queue_] { queue->stop(); }});
    const std::lock_guard guard(queue_->mutex);
    if (result != 0) queue_->isWorking = false;
    return result;
}

void Deliveries::add(Source source, std::function<void()> call) {
    const std::lock_guard guard(queue_->mutex);
    if (queue_->isStopped) return;
    Queue::Waiting& its = queue_->waiting[source];
    if (its.calls.empty()) queue_->turns.push_back(source);
    its.calls.push_back(std::move(call));
    ++queue_->count;
    if (its.calls.size() + queue_->count >= queue_->limit) {
        its.isFull = true;
        its.goesOnAt = its.calls.size() / 2;
    }
    queue_->changed.notify_all();
}

bool Deliveries::isFull(Source source) const {
    const std::lock_guard guard(queue_->mutex);
    const auto its = queue_->waiting.find(source);
    return its != queue_->waiting.end() && its->second.isFull;
}

void Deliveries::stop() {
    queue_->stop();
    worker_.stop();
}

}  // namespace vexcore
