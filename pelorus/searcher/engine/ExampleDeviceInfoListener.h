#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "pelorus/searcher/engine/IDeviceDiscoveryListener.h"
#include "pelorus/searcher/engine/IDeviceSearcherListener.h"

namespace pelorus {

/// Keeps what both searches find until the window takes it, so that no thread waits for another one.
class ExampleDeviceInfoListener : public IDeviceSearcherListener, public IDeviceDiscoveryListener {
public:
    /// Called on a searching thread when the first device waits; the next call comes after takeDevices().
    explicit ExampleDeviceInfoListener(std::function<void()> devicesWait);

    /// Shows one product model under another name.
    void setModelReplacement(std::string model, std::string shown);

    /// What has been found since the last call, in that order.
    std::vector<FoundDeviceInfo> takeDevices();

    /// A device without a model is left out.
    void onDeviceFound(const FoundDeviceInfo& device) override;
    void onDeviceDiscovered(const DeviceSummaryInfo& device) override;

private:
    const std::function<void()> devicesWait_;
    std::string replacedModel_;
    std::string shownModel_;
    std::mutex mutex_;
    std::vector<FoundDeviceInfo> devices_;
};

}  // namespace pelorus
