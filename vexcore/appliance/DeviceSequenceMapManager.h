#pragma once

#include <mutex>
#include <string>
#include <utility>
#include <vector>

namespace vexcore {

/// Splits the cameras that are recorded into two halves of the same size and tells each its half, 1 or 2. For a program
/// that gives each half a disk, which would add and remove them itself; here, disks take turns.
class DeviceSequenceMapManager {
public:
    void updateDevice(const std::string& deviceId, int cameraId, bool add);
    /// -1 for a camera that isn't recorded.
    int getSequence(const std::string& deviceId, int cameraId) const;
    int getCount() const;

private:
    using Camera = std::pair<std::string, int>;
    int find(const Camera& camera) const;  // under the lock

    mutable std::mutex mutex_;
    std::vector<Camera> halves_[2];  // in the order in which they came
};

}  // namespace vexcore
