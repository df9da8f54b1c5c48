#include "base/thread/Errands.h"

#include <utility>

namespace quenor {

bool Errands::start(const std::string& name, std::function<void()> task) {
    std::list<Errand> done;  // these threads have nothing left to do, so joining them takes no time
    const std::lock_guard guard(mutex_);
    for (auto errand = errands_.begin(); errand != errands_.end();) {
        const auto next = std::next(errand);
        if (errand->isDone) done.splice(done.end(), errands_, errand);
        errand = next;
    }
    Errand& errand = errands_.emplace_back();
    const bool started = errand.thread.start(name, [&errand, task = std::move(task)] {
        task();
        errand.isDone = true;
    });
    if (!started) errands_.pop_back();
    return started;
}

void Errands::join() {
    std::list<Errand> all;
    {
        const std::lock_guard guard(mutex_);
        all.swap(errands_);
    }
}

}  // namespace quenor
