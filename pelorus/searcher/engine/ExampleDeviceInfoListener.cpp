#include "pelorus/searcher/engine/ExampleDeviceInfoListener.h"

#include <utility>

namespace pelorus {
namespace {

// More than a search over all of 192.168 can find. Should the window ever hang, memory doesn't grow with what arrives.
constexpr std::size_t mostWaiting = 65'536;

}  // namespace

ExampleDeviceInfoListener::ExampleDeviceInfoListener(std::function<void()> devicesWait)
    : devicesWait_(std::move(devicesWait)) {}

void ExampleDeviceInfoListener::setModelReplacement(std::string model, std::string shown) {
    replacedModel_ = std::move(model);
    shownModel_ = std::move(shown);
}

std::vector<FoundDeviceInfo> ExampleDeviceInfoListener::takeDevices() {
    const std::lock_guard guard(mutex_);
    return std::exchange(devices_, {});
}

void ExampleDeviceInfoListener::onDeviceDiscovered(const DeviceSummaryInfo& device) {
    onDeviceFound(FoundDeviceInfo::of(device));
}

void ExampleDeviceInfoListener::onDeviceFound(const FoundDeviceInfo& device) {
    if (device.getProductModel().empty()) return;
    bool first;
    {
        const std::lock_guard guard(mutex_);
        if (devices_.size() >= mostWaiting) return;
        first = devices_.empty();
        devices_.push_back(device);
        if (device.getProductModel() == replacedModel_) devices_.back().setProductModel(shownModel_);
    }
    if (first) devicesWait_();
}

}  // namespace pelorus
