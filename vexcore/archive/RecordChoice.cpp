#include "vexcore/archive/RecordChoice.h"

#include <algorithm>

#include "platform/TimeUnits.h"

namespace vexcore {

std::string TimeSpan::firstDay() const { return dayName(std::max<std::int64_t>(begin - quenor::SecondsPerDay, 0)); }

bool CameraChoice::contains(const RecordSource& source) const {
    std::string address = deviceIp.value_or("");
    std::replace(address.begin(), address.end(), ':', '-');
    return (!deviceId || source.deviceId == *deviceId) && (!deviceIp || source.deviceIp == address) &&
           (!camera || source.camera == *camera);
}

}  // namespace vexcore
