#pragma once

#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <string>

namespace vexcore {

/// Threads that look after disks, one for each. A disk may hang, and its thread with it: so nobody waits for a thread
/// that is no longer wanted, except the end of them all.
class DiskWorkers {
public:
    ~DiskWorkers() { end(); }

    class Worker;
    /// Calls `turn` again and again, every two seconds, and `last` when that is over.
    std::shared_ptr<Worker> start(const std::string& name, std::function<void()> turn,
                                  std::function<void()> last = nullptr);
    /// Starts its thread if it has none: the system may have had none to give, or no memory for it. Whether it has one.
    bool keepRunning(const std::shared_ptr<Worker>& worker) const;
    /// The thread ends by itself after its present turn. If its disk lay on a share that nobody uses any more, that is
    /// left.
    void retire(const std::shared_ptr<Worker>& worker);
    /// Waits for every thread.
    void end();

private:
    void release(bool all);

    std::mutex mutex_;
    std::list<std::shared_ptr<Worker>> workers_;
};

}  // namespace vexcore
