#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string>

namespace vexcore {

/// A thread that calls an application's listeners for some object. That object may be closed within such a call, and
/// even end there, on that very thread: nobody waits then, and the thread ends as soon as the call returns. Those that
/// still run when the process ends are stopped.
class Worker {
public:
    Worker() = default;
    ~Worker() { stop(); }
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;

    struct Work {
        std::function<void()> prepare = [] {};  ///< a moment's work before, so that no earlier halt() counts any more
        std::function<void()> run;
        std::function<void()> halt;  ///< lets run() return soon; any thread may call it, before run() too
    };
    /// 0, Result::RunsAlready when it runs already, Result::NoThread when the system has no thread to give. What the
    /// functions hold is let go when the thread ends.
    int start(const std::string& name, Work work);
    /// Waits for the thread's end, except on the thread itself and on one for which that thread waits. It doesn't stop
    /// what another thread starts meanwhile.
    void stop();
    bool isRunning() const { return isRunning(getRun()); }

private:
    struct Run;
    std::shared_ptr<Run> getRun() const;
    static bool isRunning(const std::shared_ptr<Run>& run);

    mutable std::mutex mutex_;  // for moments
    std::shared_ptr<Run> run_;  // the last one; its thread has it too, since this object may end there
};

}  // namespace vexcore
