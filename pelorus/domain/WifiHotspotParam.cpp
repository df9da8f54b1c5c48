#include "pelorus/messages/WifiHotspotParam.h"

namespace pelorus {

bool WifiHotspotParam::operator<(const WifiHotspotParam& other) const { return SignalQuality_ < other.SignalQuality_; }

bool WifiHotspotParam::operator>(const WifiHotspotParam& other) const { return other < *this; }

}  // namespace pelorus
