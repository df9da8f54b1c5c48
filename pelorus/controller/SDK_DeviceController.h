#pragma once

#include "pelorus/controller/DeviceControllerImpl.h"
#include "pelorus/controller/IDeviceController.h"

namespace pelorus {

/// One device, as an application works with it: make a session (DeviceSessionCreator.h), attach it, call operations.
class SDK_DeviceController : public IDeviceController, public DeviceControllerImpl {
public:
    explicit SDK_DeviceController(int kind = 4) : IDeviceController(kind) {}
};

}  // namespace pelorus
