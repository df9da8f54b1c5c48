#include "base/thread/Errands.h"

#include <utility>

#include "base/thread/WithinMemory.h"

namespace quenor {

bool Errands::start(const std::string& name, std::function<void()> task) {
    std::list<Errand> done;  // these threads have nothing left to do, so joining them takes no time
    const std::lock_guard guard(mutex_);
    for (auto errand = errands_.begin(); errand != errands_.end();) {
        const auto next = std::next(errand);
        if (errand->isDone) done.splice(done.end(), errands_, errand);
        errand = next;
    }
    std::list<Errand> fresh;
    const auto begin = [&] {
        Errand& errand = fresh.emplace_back();
        const bool isStarted = errand.thread.start(name, [&errand, task = std::move(task)] {
            withinMemory("an errand", task);
            errand.isDone = true;
        });
        return isStarted ? 0 : Result::NoThread;
    };
    if (withinMemory("a thread", begin) != 0) return false;
    errands_.splice(errands_.end(), fresh);
    return true;
}

void Errands::join() {
    std::list<Errand> all;
    {
        const std::lock_guard guard(mutex_);
        all.swap(errands_);
    }
}

}  // namespace quenor
