#pragma once

#include "pelorus/searcher/engine/FoundDeviceInfo.h"

namespace pelorus {

/// Is told of each device that the search over address ranges finds, on the searching thread.
class IDeviceSearcherListener {
public:
    virtual ~IDeviceSearcherListener() = default;
    virtual void onDeviceFound(const FoundDeviceInfo& device) = 0;
};

}  // namespace pelorus
