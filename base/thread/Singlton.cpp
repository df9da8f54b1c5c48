#include "base/thread/Singlton.h"

namespace quenor {
namespace {

constexpr char Tildes[] = "~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~";

}  // namespace

SingltonHolder& SingltonHolder::getInstance() {
    static SingltonHolder holder;
    return holder;
}

SingltonHolder::SingltonHolder() { DebugPrinter::print(3, "%screate SingltonHolder\n", Tildes); }

SingltonHolder::~SingltonHolder() {
    const LockGuard guard(lock_);
    DebugPrinter::print(3, "%sready to delete SingltonHolder,Instance Number = %d\n", Tildes,
                        static_cast<int>(instances_.size()));
    while (!instances_.empty()) {
        const std::unique_ptr<ISinglton> youngest = std::move(instances_.back());
        instances_.pop_back();  // before it is deleted, as that may add another one
    }
    DebugPrinter::print(3, "%sfinish delete SingltonHolder\n", Tildes);
}

void SingltonHolder::addInstance(std::unique_ptr<ISinglton> instance) {
    const LockGuard guard(lock_);
    instances_.push_back(std::move(instance));
}

}  // namespace quenor
