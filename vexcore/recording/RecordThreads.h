#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <limits>
#include <list>
#include <memory>
#include <mutex>

#include "platform/ThreadWaker.h"
#include "vexcore/archive/StorageParams.h"

namespace vexcore {

/// What a thread does for one camera, again and again.
class RecordJob {
public:
    virtual ~RecordJob() = default;
    /// Makes its turn come soon. Any thread may call it once the threads have the job.
    void wake();

protected:
    static constexpr std::int64_t Done = -1, NotBeforeWoken = std::numeric_limits<std::int64_t>::max();
    /// Stores what waits, while the other cameras of the thread wait. Returns when it wants to be called again though
    /// nobody wakes it, on the steady clock, or Done. The last call is the one at which the threads end.
    virtual std::int64_t work(bool isLast) = 0;

private:
    friend class RecordThreads;
    std::shared_ptr<quenor::ThreadWaker> waker_;
    std::atomic<bool> isCalled_{true};
    std::int64_t due_ = 0;
};

/// The threads that store what cameras send, each for so many cameras.
class RecordThreads {
public:
    explicit RecordThreads(int camerasPerThread = StorageParams::instance().servicesPerThread);
    /// Waits until everything is stored.
    ~RecordThreads();

    /// Keeps the job until it is done. Throws std::bad_alloc when there is no memory or no thread for it. `begins` is
    /// called once that can't happen any more, and may still say no: then the job isn't kept, and the result is false.
    bool add(const std::shared_ptr<RecordJob>& job, const std::function<bool()>& begins = nullptr);
    /// Takes over all threads of others, to end them. These others can still be given jobs.
    void takeAll(RecordThreads& others);

private:
    class Thread;

    const int camerasPerThread_;
    std::mutex mutex_;
    std::list<Thread> threads_;
};

}  // namespace vexcore
