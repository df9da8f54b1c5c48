#include "pelorus/messages/CameraInfo.h"

namespace pelorus {

bool CameraInfo::operator<(const CameraInfo& other) const { return DeviceId_ < other.DeviceId_; }

}  // namespace pelorus
