#include "vexcore/session/Worker.h"

#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

#include "base/thread/Singlton.h"
#include "vexcore/session/Errands.h"

namespace vexcore {
namespace {

/// The threads of all workers. They don't belong to a worker, since it may end on its own thread.
class Threads {
public:
    static Threads& getInstance() {
        static Threads* const all = [] {
            quenor::SingltonHolder::getInstance().addInstance(std::make_unique<End>());
            return new Threads;
        }();
        return *all;
    }

    bool start(const std::string& name, std::function<void()> run, std::function<void()> halt) {
        const std::lock_guard guard(mutex_);
        if (isEnding_) return false;
        const int number = ++last_;
        const bool isStarted = threads_.start(name, [this, number, run = std::move(run)] {
            run();
            const std::lock_guard ending(mutex_);
            halts_.erase(number);
        });
        if (isStarted) halts_[number] = std::move(halt);
        return isStarted;
    }

private:
    struct End : quenor::ISinglton {
        void endWork() override { getInstance().endWork(); }
    };

    void endWork() {
        std::map<int, std::function<void()>> running;
        {
            const std::lock_guard guard(mutex_);
            isEnding_ = true;
            running = halts_;
        }
        for (const auto& [number, halt] : running) halt();
        threads_.join();
    }

    std::mutex mutex_;
    bool isEnding_ = false;
    int last_ = 0;
    std::map<int, std::function<void()>> halts_;  // of those that run
    Errands threads_;
};

}  // namespace

struct Worker::State {
    std::mutex mutex;  // for moments
    std::condition_variable ended;
    bool isRunning = false;
    std::thread::id thread;

    std::mutex halting;  // held while halt() is called, since what it uses may end with the thread
    std::function<void()> halt;

    void work(std::function<void()>& run) {
        {
            const std::lock_guard guard(mutex);
            thread = std::this_thread::get_id();
        }
        run();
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
        thread = {};
        ended.notify_all();
    }

    void callHalt() {
        const std::lock_guard guard(halting);
        if (halt) halt();
    }
};

Worker::Worker() : state_(std::make_shared<State>()) {}

int Worker::start(const std::string& name, Work work) {
    {
        const std::lock_guard guard(state_->mutex);
        if (state_->isRunning) return -11;
        work.prepare();
        state_->isRunning = true;
        const std::lock_guard halting(state_->halting);
        state_->halt = std::move(work.halt);
    }
    std::function<void()> run = [state = state_, run = std::move(work.run)]() mutable { state->work(run); };
    if (Threads::getInstance().start(name, std::move(run), [state = state_] { state->callHalt(); })) return 0;
    state_->end();
    return -12;
}

void Worker::stop() {
    state_->callHalt();
    std::unique_lock lock(state_->mutex);
    if (state_->thread == std::this_thread::get_id()) return;
    state_->ended.wait(lock, [this] { return !state_->isRunning; });
}

bool Worker::isRunning() const {
    const std::lock_guard guard(state_->mutex);
    return state_->isRunning;
}

}  // namespace vexcore
