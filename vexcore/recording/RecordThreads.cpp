#include "vexcore/recording/RecordThreads.h"

#include <algorithm>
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
    Thread() { thread_.start(); }
    ~Thread() { thread_.stopThread(); }  // it ends by itself

    bool add(const std::shared_ptr<RecordJob>& job, int most) {
        const std::lock_guard guard(mutex_);
        if (static_cast<int>(jobs_.size()) >= most) return false;
        job->waker_ = waker_;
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

void RecordThreads::add(const std::shared_ptr<RecordJob>& job) {
    const std::lock_guard guard(mutex_);
    for (Thread& thread : threads_) {
        if (thread.add(job, camerasPerThread_)) return;
    }
    threads_.emplace_back().add(job, camerasPerThread_);
}

void RecordThreads::takeAll(RecordThreads& others) {
    const std::scoped_lock guard(mutex_, others.mutex_);
    threads_.splice(threads_.end(), others.threads_);
}

}  // namespace vexcore
