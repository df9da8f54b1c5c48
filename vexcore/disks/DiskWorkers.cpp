#include "vexcore/disks/DiskWorkers.h"

#include <atomic>

#include "base/thread/GThread.h"
#include "vexcore/disks/DiskMaker.h"

namespace vexcore {

class DiskWorkers::Worker {
public:
    Worker(const std::string& name, std::function<void()> turn, std::function<void()> last)
        : turn_(std::move(turn)), last_(std::move(last)), thread_([this] { return work(); }, name) {
        thread_.setIdleTurns(2);
    }

    bool keepRunning() { return thread_.isRunning() || (!retired_ && thread_.start()); }
    void retire() { retired_ = true; }
    bool hasEnded() const { return retired_ && !thread_.isRunning(); }
    void stop() {
        thread_.stop();
        finish();  // unless the thread did
    }

private:
    int work() {
        if (!retired_) turn_();
        if (!retired_) return 0;
        finish();
        leaveUnusedShares();
        return 1;
    }
    void finish() {
        if (last_ != nullptr) last_();
        turn_ = last_ = nullptr;  // they may be the last that use the disk
    }

    std::function<void()> turn_, last_;
    std::atomic<bool> retired_{false};
    quenor::GThread thread_;
};

std::shared_ptr<DiskWorkers::Worker> DiskWorkers::start(const std::string& name, std::function<void()> turn,
                                                        std::function<void()> last) {
    release(false);
    const auto worker = std::make_shared<Worker>(name, std::move(turn), std::move(last));
    {
        const std::lock_guard guard(mutex_);
        workers_.push_back(worker);
    }
    worker->keepRunning();  // last: whoever starts it may hold a lock that the thread needs to end
    return worker;
}

bool DiskWorkers::keepRunning(const std::shared_ptr<Worker>& worker) const { return worker->keepRunning(); }

void DiskWorkers::retire(const std::shared_ptr<Worker>& worker) {
    worker->retire();
    release(false);
}

void DiskWorkers::end() { release(true); }

void DiskWorkers::release(bool all) {
    std::list<std::shared_ptr<Worker>> ended;
    {
        const std::lock_guard guard(mutex_);
        for (auto worker = workers_.begin(); worker != workers_.end();) {
            const auto next = std::next(worker);
            if (all || (*worker)->hasEnded()) ended.splice(ended.end(), workers_, worker);
            worker = next;
        }
    }
    for (const auto& worker : ended) worker->retire();  // together, then one after the other
    for (const auto& worker : ended) worker->stop();
}

}  // namespace vexcore
