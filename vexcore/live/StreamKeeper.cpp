#include "vexcore/live/StreamKeeper.h"

#include <functional>
#include <map>

#include "base/thread/Singlton.h"
#include "vexcore/session/Errands.h"

namespace vexcore {
namespace {

/// The threads of all keepers. They don't belong to a keeper, since it may end on its own thread. When the process
/// ends, those that still run are stopped.
class Workers {
public:
    static Workers& getInstance() {
        static Workers* const all = [] {
            quenor::SingltonHolder::getInstance().addInstance(std::make_unique<End>());
            return new Workers;
        }();
        return *all;
    }

    bool start(const std::string& name, std::function<void()> run, std::function<void()> stop) {
        const std::lock_guard guard(mutex_);
        if (isEnding_) return false;
        const int number = ++last_;
        const bool isStarted = threads_.start(name, [this, number, run = std::move(run)] {
            run();
            std::function<void()> unneeded;  // may be the last to hold the keeper
            const std::lock_guard ending(mutex_);
            unneeded.swap(stops_[number]);
            stops_.erase(number);
        });
        if (isStarted) stops_[number] = std::move(stop);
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
            running = stops_;
        }
        for (const auto& [number, stop] : running) stop();
        threads_.join();
    }

    std::mutex mutex_;
    bool isEnding_ = false;
    int last_ = 0;
    std::map<int, std::function<void()>> stops_;  // of those that run
    Errands threads_;
};

}  // namespace

int StreamKeeper::start(const std::string& name) {
    const std::lock_guard guard(mutex_);
    if (isRunning_) return -11;
    stops_ = false;
    waker_.reset();
    allow(true);
    const auto self = shared_from_this();
    isRunning_ = Workers::getInstance().start(
        name, [self] { self->run(); }, [self] { self->halt(); });
    return isRunning_ ? 0 : -12;
}

void StreamKeeper::stop() {
    halt();
    std::unique_lock lock(mutex_);
    if (worker_ == std::this_thread::get_id()) return;
    ended_.wait(lock, [this] { return !isRunning_; });
}

bool StreamKeeper::isRunning() const {
    const std::lock_guard guard(mutex_);
    return isRunning_;
}

void StreamKeeper::halt() {
    stops_ = true;
    waker_.wake();
    allow(false);
}

void StreamKeeper::run() {
    {
        const std::lock_guard guard(mutex_);
        worker_ = std::this_thread::get_id();
    }
    begin();
    while (!stops_) {
        int result = connect();
        const bool isConnected = result == 0;
        while (!stops_ && (result == 0 || (isConnected && result == nothingYet))) result = pass();
        disconnect();
        const std::int64_t pause = stops_ ? never : pauseAfter(isConnected, result);
        if (pause == never) break;
        waker_.sleep(pause);
    }
    const std::lock_guard guard(mutex_);
    isRunning_ = false;
    worker_ = {};
    ended_.notify_all();
}

}  // namespace vexcore
