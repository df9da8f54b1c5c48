#include "base/thread/Singlton.h"

#include <algorithm>

namespace quenor {
namespace {

constexpr char Tildes[] = "~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~";

}  // namespace

SingltonHolder& SingltonHolder::getInstance() {
    static SingltonHolder& holder = *new SingltonHolder;  // never destroyed, for those who come late
    static const struct End {
        ~End() { holder.end(); }
    } end;
    return holder;
}

SingltonHolder::SingltonHolder() { DebugPrinter::print(3, "%screate SingltonHolder\n", Tildes); }

void SingltonHolder::end() {
    // No lock is held meanwhile: a thread that is to end may ask for a singleton that nobody has made yet.
    for (auto working = takeWorking(); !working.empty(); working = takeWorking()) {
        for (ISinglton* instance : working) instance->endWork();
    }
    DebugPrinter::print(3, "%sready to delete SingltonHolder,Instance Number = %d\n", Tildes,
                        static_cast<int>(instances_.size()));
    while (takeYoungest()) continue;
    DebugPrinter::print(3, "%sfinish delete SingltonHolder\n", Tildes);
}

void SingltonHolder::addInstance(std::unique_ptr<ISinglton> instance) {
    {
        const std::lock_guard guard(mutex_);
        if (!hasEnded_) {
            working_.push_back(instance.get());
            instances_.push_back(std::move(instance));
            return;
        }
    }
    instance.release()->endWork();
}

std::vector<ISinglton*> SingltonHolder::takeWorking() {
    const std::lock_guard guard(mutex_);
    hasEnded_ = working_.empty();
    std::reverse(working_.begin(), working_.end());
    return std::exchange(working_, {});
}

std::unique_ptr<ISinglton> SingltonHolder::takeYoungest() {
    const std::lock_guard guard(mutex_);
    if (instances_.empty()) return nullptr;
    std::unique_ptr<ISinglton> youngest = std::move(instances_.back());
    instances_.pop_back();
    return youngest;
}

}  // namespace quenor
