#pragma once

#include "platform/Export.h"

namespace vexcore {

class NetVideoDeviceInfo;

/// An application derives from this to be told of each device that a search finds.
class VEXCORE_API IDeviceSearcherListener {
public:
    virtual ~IDeviceSearcherListener() = default;

    /// The device's address is the one that its answer came from.
    virtual int onDeviceFound(const NetVideoDeviceInfo& device) = 0;
};

}  // namespace vexcore
