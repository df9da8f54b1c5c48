#include "vexcore/appliance/DeviceSequenceMapManager.h"

#include <algorithm>

namespace vexcore {

void DeviceSequenceMapManager::updateDevice(const std::string& deviceId, int cameraId, bool add) {
    const std::lock_guard guard(mutex_);
    auto& [first, second] = halves_;
    if (add) {
        if (find({deviceId, cameraId}) < 0)
            (second.size() < first.size() ? second : first).emplace_back(deviceId, cameraId);
        return;
    }
    for (auto& half : halves_) std::erase(half, Camera(deviceId, cameraId));
    auto& longer = first.size() > second.size() ? first : second;
    auto& shorter = &longer == &first ? second : first;
    if (longer.size() < shorter.size() + 2) return;
    shorter.push_back(longer.front());
    longer.erase(longer.begin());
}

int DeviceSequenceMapManager::getSequence(const std::string& deviceId, int cameraId) const {
    const std::lock_guard guard(mutex_);
    return find({deviceId, cameraId});
}

int DeviceSequenceMapManager::find(const Camera& camera) const {
    for (int i = 0; i < 2; ++i) {
        if (std::find(halves_[i].begin(), halves_[i].end(), camera) != halves_[i].end()) return i + 1;
    }
    return -1;
}

int DeviceSequenceMapManager::getCount() const {
    const std::lock_guard guard(mutex_);
    return static_cast<int>(halves_[0].size() + halves_[1].size());
}

}  // namespace vexcore
