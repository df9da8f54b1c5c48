#include "vexcore/session/Goodbyes.h"

#include <algorithm>
#include <utility>

#include "base/thread/WithinMemory.h"
#include "vexcore/session/LoginCommands.h"
#include "vexcore/session/SecuritySession.h"

namespace vexcore {

void Goodbyes::say(const List& all, bool waits) {
    if (all->empty()) return;
    const auto end = std::chrono::steady_clock::now() + std::chrono::microseconds(limit);
    for (Goodbye& goodbye : *all) {
        goodbye.isAwaited = waits && goodbye.session->getState() == SecuritySession::State::sound;
    }
    {
        const std::lock_guard guard(mutex_);
        underWay_ += all->size();
        end_ = end;
    }
    for (Goodbye& goodbye : *all) {
        quenor::withinMemory("a thread", [&] {
            goodbye.hasThread = commands_.start("Goodbye", [this, all, &goodbye] { sayOne(goodbye); });
        });
    }
    for (Goodbye& goodbye : *all) {
        if (!goodbye.hasThread) sayOne(goodbye);
    }
    std::unique_lock lock(mutex_);
    changed_.wait_until(lock, end, [&] { return std::ranges::none_of(*all, &Goodbye::isAwaited); });
    for (const Goodbye& goodbye : *all) {
        if (goodbye.isAwaited) goodbye.session->doubt();  // whoever leaves next needn't wait there
    }
}

void Goodbyes::sayOne(Goodbye& goodbye) {
    quenor::withinMemory("a goodbye", goodbye.say);
    const std::lock_guard guard(mutex_);
    goodbye.isAwaited = false;
    --underWay_;
    changed_.notify_all();
}

void Goodbyes::await() {
    std::unique_lock lock(mutex_);
    const auto end = end_;
    changed_.wait_until(lock, end, [this] { return underWay_ == 0; });
}

}  // namespace vexcore
