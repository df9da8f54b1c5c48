#include "vexcore/session/Worker.h"

#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

#include "base/thread/Errands.h"
#include "base/thread/Singlton.h"
#include "base/thread/WaitCircles.h"
#include "base/thread/WithinMemory.h"
#include "vexcore/Results.h"
#include "vexcore/session/SecuritySessionManager.h"

namespace vexcore {
namespace {

/// The threads of all workers. They don't belong to a worker, since it may end on its own thread.
class Threads {
public:
    Threads() { SecuritySessionManager::getInstance(); }  // it still works when they say goodbye to their devices

    bool start(const std::string& name, std::function<void()> run, std::function<void()> halt) {
        const std::lock_guard guard(mutex_);
        if (isEnding_) return false;
        const int number = ++last_;
        halts_[number] = std::move(halt);
        const bool isStarted = threads_.start(name, [this, number, run = std::move(run)] {
            run();
            const std::lock_guard ending(mutex_);
            halts_.erase(number);
        });
        if (!isStarted) halts_.erase(number);
        return isStarted;
    }

    void endWork() {
        std::map<int, std::function<void()>> running;
        {
            const std::lock_guard guard(mutex_);
            isEnding_ = true;
            running = halts_;
        }
        quenor::Errands halts;  // side by side, since each may say goodbye to a device
        for (const auto& [number, halt] : running) {
            if (!halts.start("Halt", halt)) halt();
        }
        halts.join();
        threads_.join();
    }

private:
    std::mutex mutex_;
    bool isEnding_ = false;
    int last_ = 0;
    std::map<int, std::function<void()>> halts_;  // of those that run
    quenor::Errands threads_;
};

}  // namespace

/// From one start to its end.
struct Worker::Run {
    std::mutex mutex;  // for moments
    std::condition_variable changed;
    bool isRunning = true;
    std::thread::id thread;

    std::mutex halting;  // held while halt() is called, since what it uses may end with the thread
    std::function<void()> halt;

    void work(std::function<void()>& run) {
        {
            const std::lock_guard guard(mutex);
            thread = std::this_thread::get_id();
            changed.notify_all();
        }
        quenor::withinMemory("a thread", run);
        run = nullptr;  // this, like the other one, may be the last to hold something that takes its time to end
        end();
    }

    void end() {
        std::function<void()> unneeded;
        {
            const std::lock_guard guard(halting);
            unneeded.swap(halt);
        }
        unneeded = nullptr;
        const std::lock_guard guard(mutex);
        isRunning = false;
        quenor::WaitCircles::hasDone(this);
        changed.notify_all();
    }

    void callHalt() {
        const std::lock_guard guard(halting);
        if (halt) halt();
    }

    void awaitEnd() {
        std::unique_lock lock(mutex);
        while (isRunning && quenor::WaitCircles::mayWait(thread, this)) changed.wait(lock);
    }
};

int Worker::start(const std::string& name, Work work) {
    const auto fresh = std::make_shared<Run>();
    {
        const std::lock_guard guard(mutex_);
        if (isRunning(run_)) return Result::RunsAlready;
        work.prepare();
        fresh->halt = std::move(work.halt);
        run_ = fresh;
    }
    const auto begin = [&] {
        std::function<void()> run = [fresh, run = std::move(work.run)]() mutable { fresh->work(run); };
        const auto halt = [fresh] { fresh->callHalt(); };
        return quenor::lastingInstance<Threads>().start(name, std::move(run), halt) ? 0 : Result::NoThread;
    };
    if (quenor::withinMemory("a thread", begin) == 0) return 0;
    fresh->end();
    return Result::NoThread;
}

void Worker::stop() {
    const auto run = getRun();
    if (!run) return;
    run->callHalt();
    run->awaitEnd();
}

std::shared_ptr<Worker::Run> Worker::getRun() const {
    const std::lock_guard guard(mutex_);
    return run_;
}

bool Worker::isRunning(const std::shared_ptr<Run>& run) {
    if (!run) return false;
    const std::lock_guard guard(run->mutex);
    return run->isRunning;
}

}  // namespace vexcore
