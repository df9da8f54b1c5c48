#include "vexcore/central/FoundDevices.h"

#include <utility>

#include "base/Settings.h"
#include "base/thread/WithinMemory.h"

namespace vexcore {

void FoundDevices::open() {
    const std::lock_guard guard(mutex_);
    waiting_.clear();
    order_.clear();
    isHalted_ = isFinished_ = false;
}

void FoundDevices::put(const NetVideoDeviceInfo& device) {
    const std::lock_guard guard(mutex_);
    const Place place(device.getDeviceId(), device.getLocalIp());
    const auto known = waiting_.find(place);
    if (known != waiting_.end()) {
        known->second = device;
        return;
    }
    if (isHalted_ || waiting_.size() >= quenor::Settings::instance().announcedDevices) return;
    waiting_.emplace(place, device);
    order_.push_back(place);
    changed_.notify_one();
}

void FoundDevices::deliver() {
    for (;;) {
        NetVideoDeviceInfo device;
        {
            std::unique_lock lock(mutex_);
            changed_.wait(lock, [this] { return isHalted_ || isFinished_ || !order_.empty(); });
            if (isHalted_ || order_.empty()) return;
            device = std::move(waiting_.extract(order_.front()).mapped());
            order_.pop_front();
        }
        quenor::withinMemory("a listener", [&] {
            listener_.call([&](IDeviceSearcherListener& listener) { listener.onDeviceFound(device); });
        });
    }
}

void FoundDevices::halt() {
    const std::lock_guard guard(mutex_);
    isHalted_ = true;
    changed_.notify_all();
}

void FoundDevices::finish() {
    const std::lock_guard guard(mutex_);
    isFinished_ = true;
    changed_.notify_all();
}

}  // namespace vexcore
