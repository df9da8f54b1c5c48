#pragma once

#include <atomic>
#include <cstdint>
#include <limits>
#include <list>
#include <memory>
#include <mutex>

#include "platform/ThreadWaker.h"
#include "vexcore/storage/StorageParams.h"

namespace vexcore {

/// What the writers do for one camera, again and again.
class RecordJob {
public:
    virtual ~RecordJob() = default;
    /// Makes its turn come soon. Any thread may call it once the writers have the job.
    void wake();

protected:
    static constexpr std::int64_t Done = -1, NotBeforeWoken = std::numeric_limits<std::int64_t>::max();
    /// Stores what waits, while the other cameras of the thread wait. Returns when it wants to be called again though
    /// nobody wakes it, on the steady clock, or Done. The last call is the one at which the writers end.
    virtual std::int64_t work(bool isLast) = 0;

private:
    friend class RecordWriters;
    std::shared_ptr<quenor::ThreadWaker> waker_;
    std::atomic<bool> isCalled_{true};
    std::int64_t due_ = 0;
};

/// The threads that store what cameras send, each for so many cameras.
class RecordWriters {
public:
    explicit RecordWriters(int camerasPerThread = StorageParams::instance().servicesPerThread);
    /// Waits until everything is stored.
    ~RecordWriters();

    /// Keeps the job until it is done.
    void add(const std::shared_ptr<RecordJob>& job);

private:
    class Writer;

    const int camerasPerThread_;
    std::mutex mutex_;
    std::list<Writer> writers_;
};

}  // namespace vexcore
