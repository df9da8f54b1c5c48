#pragma once

#include "pelorus/messages/DeviceSummaryInfo.h"

namespace pelorus {

/// Is told of each device that answers a multicast search, on the searching thread.
class IDeviceDiscoveryListener {
public:
    virtual ~IDeviceDiscoveryListener() = default;
    virtual void onDeviceDiscovered(const DeviceSummaryInfo& device) = 0;
};

}  // namespace pelorus
