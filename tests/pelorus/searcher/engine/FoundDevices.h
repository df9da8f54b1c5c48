#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <vector>

#include "pelorus/searcher/engine/IDeviceDiscoveryListener.h"
#include "pelorus/searcher/engine/IDeviceSearcherListener.h"

namespace pelorus {

/// Collects what a search reports.
class FoundDevices : public IDeviceSearcherListener, public IDeviceDiscoveryListener {
public:
    void onDeviceFound(const FoundDeviceInfo& device) override {
        const std::lock_guard guard(mutex_);
        devices_.push_back(device);
        changed_.notify_all();
    }
    void onDeviceDiscovered(const DeviceSummaryInfo& device) override { onDeviceFound(FoundDeviceInfo::of(device)); }

    /// Waits until that many reports have come, and then for a moment in case there are more.
    std::vector<FoundDeviceInfo> take(std::size_t count, std::chrono::milliseconds limit = std::chrono::seconds(10)) {
        std::unique_lock lock(mutex_);
        changed_.wait_for(lock, limit, [&] { return devices_.size() >= count; });
        changed_.wait_for(lock, std::chrono::milliseconds(200), [&] { return devices_.size() > count; });
        return std::exchange(devices_, {});
    }

private:
    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<FoundDeviceInfo> devices_;
};

}  // namespace pelorus
