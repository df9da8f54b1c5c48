#include "vexcore/central/Deliveries.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <utility>

namespace vexcore {

struct Deliveries::Queue {
    Queue(std::size_t most, std::shared_ptr<quenor::PollWaker> waker) : limit(most), reader(std::move(waker)) {}

    void work();
    void stop();

    const std::size_t limit;
    const std::shared_ptr<quenor::PollWaker> reader;
    std::mutex mutex;  // for moments
    std::condition_variable changed;
    std::deque<std::function<void()>> calls;
    bool isFull = false;
    bool isStopped = true;
    bool isWorking = false;
};

void Deliveries::Queue::work() {
    for (;;) {
        std::function<void()> call;
        {
            std::unique_lock lock(mutex);
            changed.wait(lock, [this] { return isStopped || !calls.empty(); });
            if (isStopped) {
                isWorking = false;
                return;
            }
            call = std::move(calls.front());
            calls.pop_front();
            if (isFull && calls.size() <= limit / 2) {
                isFull = false;
                reader->wake();
            }
        }
        call();
    }
}

void Deliveries::Queue::stop() {
    std::deque<std::function<void()>> forgotten;
    const std::lock_guard guard(mutex);
    isStopped = true;
    isFull = false;
    forgotten.swap(calls);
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

void Deliveries::add(std::function<void()> call) {
    const std::lock_guard guard(queue_->mutex);
    if (queue_->isStopped) return;
    queue_->calls.push_back(std::move(call));
    if (queue_->calls.size() >= queue_->limit) queue_->isFull = true;
    queue_->changed.notify_all();
}

bool Deliveries::isFull() const {
    const std::lock_guard guard(queue_->mutex);
    return queue_->isFull;
}

void Deliveries::stop() {
    queue_->stop();
    worker_.stop();
}

}  // namespace vexcore
