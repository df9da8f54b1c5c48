#include "pelorus/messages/DeviceType.h"

namespace pelorus {

std::string DeviceType::translateDeviceTypeName(std::int32_t deviceTypeId) {
    static constexpr const char* names[] = {"IP CAM", "DVR", "DVS", "IP Dome", "NVR", "Onvif Device"};
    return deviceTypeId >= 1 && deviceTypeId <= 6 ? names[deviceTypeId - 1] : "Unknown Type";
}

}  // namespace pelorus
