#pragma once

#include <functional>
#include <memory>
#include <string>

namespace vexcore {

/// A thread that calls an application's listeners for some object. That object may be closed within such a call, and
/// even end there, on that very thread: nobody waits then, and the thread ends as soon as the call returns. Those that
/// still run when the process ends are stopped.
class Worker {
public:
    Worker();
    ~Worker() { stop(); }
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;

    struct Work {
        std::function<void()> prepare = [] {};  ///< a moment's work before, so that no earlier halt() counts any more
        std::function<void()> run;
        std::function<void()> halt;  ///< lets run() return soon; any thread may call it, before run() too
    };
    /// 0, -11 when it runs already, -12 when the system has no thread to give. What the functions hold is let go when
    /// the thread ends.
    int start(const std::string& name, Work work);
    /// Waits for the thread's end, except on the thread itself.
    void stop();
    bool isRunning() const;

private:
    struct State;
    const std::shared_ptr<State> state_;
};

}  // namespace vexcore
