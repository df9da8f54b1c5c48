#pragma once

#include <memory>
#include <utility>

#include "vexcore/protocol/Exchange.h"

namespace vexcore {

/// What an operation of a Remote object sends: an exchange over the object's connection, which it keeps until its end.
class DeviceCall : public Exchange {
public:
    DeviceCall(std::shared_ptr<CommandChannel> channel, int timeoutMs, ConfigureParam device, bool hasXmlHeads)
        : Exchange(*channel, timeoutMs, std::move(device), hasXmlHeads), channel_(std::move(channel)) {}

private:
    const std::shared_ptr<CommandChannel> channel_;
};

}  // namespace vexcore
