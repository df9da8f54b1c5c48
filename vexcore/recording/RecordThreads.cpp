#include "vexcore/recording/RecordThreads.h"

#include <algorithm>
#include <new>
#include <vector>

#include "base/thread/GThread.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

constexpr std::int64_t LongestSleep = quenor::MicrosecondsPerHour;

}  // namespace

void RecordJob::wake() {
    isCalled_ = true;
    waker_->wake();
}

class RecordThreads::Thread {
public:
    Thread() {
        if (!thread_.start()) throw std::bad_alloc();
    }
    ~Thread() { thread_.stopThread(); }  // it ends by itself

    int count() {
        const std::lock_guard guard(mutex_);
        return static_cast<int>(jobs_.size());
    }
    bool add(const std::shared_ptr<RecordJob>& job, const std::function<bool()>& begins) {
        const std::lock_guard guard(mutex_);
        job->waker_ = waker_;
        jobs_.reserve(jobs_.size() + 1);
        if (begins && !begins()) return false;
        jobs_.push_back(job);
        waker_->wake();
        return true;
    }
    void endSoon() {
        isEnding_ = true;
        waker_->wake();
    }

private:
    std::vector<std::shared_ptr<RecordJob>> jobs() {
        const std::lock_guard guard(mutex_);
        return jobs_;
    }
    void remove(const std::shared_ptr<RecordJob>& job) {
        const std::lock_guard guard(mutex_);
        std::erase(jobs_, job);
    }
    int turn() {
        const bool isLast = isEnding_;
        std::int64_t next = quenor::Clock::steady() + LongestSleep;
        for (const auto& job : jobs()) {
            if (job->isCalled_.exchange(false) || isLast || quenor::Clock::steady() >= job->due_) {
                job->due_ = 0;  // so that it is called again when memory runs out
                job->due_ = job->work(isLast);
                if (isLast || job->due_ == RecordJob::Done) remove(job);
            }
            next = std::min(next, job->due_);
        }
        if (isLast) return 1;
        const std::int64_t left = next - quenor::Clock::steady();
        if (left > 0) waker_->sleep(left);
        return 0;
    }

    std::mutex mutex_;
    std::vector<std::shared_ptr<RecordJob>> jobs_;
    const std::shared_ptr<quenor::ThreadWaker> waker_ = std::make_shared<quenor::ThreadWaker>();
    std::atomic<bool> isEnding_{false};
    quenor::GThread thread_{[this] { return turn(); }, "RecordServiceThread_V2"};
};

RecordThreads::RecordThreads(int camerasPerThread) : camerasPerThread_(std::max(camerasPerThread, 1)) {}

RecordThreads::~RecordThreads() {
    for (Thread& thread : threads_) thread.endSoon();  // together, then one after the other
}

bool RecordThreads::add(const std::shared_ptr<RecordJob>& job, const std::function<bool()>& begins) {
    const std::lock_guard guard(mutex_);
    const auto hasRoom = [this](Thread& thread) { return thread.count() < camerasPerThread_; };
    auto thread = std::find_if(threads_.begin(), threads_.end(), hasRoom);
    if (thread == threads_.end()) thread = threads_.emplace(thread);
    return thread->add(job, begins);
}

void RecordThreads::takeAll(RecordThreads& others) {
    const std::scoped_lock guard(mutex_, others.mutex_);
    threads_.splice(threads_.end(), others.threads_);
}

}  // namespace vexcore
