#include "pelorus/messages/PTZOperationInfo.h"

#include <algorithm>
#include <span>

namespace pelorus {

bool PTZOperationInfo::getAlarmIOStateList(std::uint8_t* states, std::int32_t length) const {
    if (!states || length < 3) return false;
    std::ranges::copy(AlarmIOStateList_.states, states);
    return true;
}

bool PTZOperationInfo::setAlarmIOStateList(const std::uint8_t* states, std::int32_t length) {
    if (!states || length < 0 || length > 3) return false;
    std::ranges::copy(std::span(states, static_cast<std::size_t>(length)), AlarmIOStateList_.states.begin());
    return true;
}

}  // namespace pelorus
