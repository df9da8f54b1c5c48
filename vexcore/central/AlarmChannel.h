#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "vexcore/central/AlarmSessionLink.h"
#include "vexcore/live/DataChannel.h"

namespace vexcore {

/// The connection over which a device reports its alarms. It is opened once, by a Reconnector; any thread may close it.
class AlarmChannel {
public:
    explicit AlarmChannel(const DeviceInfoEx& device);

    int open();
    void close() { channel_.close(); }
    /// Closes several; all goodbyes together take a second at most.
    static void close(const std::vector<std::shared_ptr<AlarmChannel>>& channels);

    // Once it is open.

    AlarmSessionLink& getLink() { return *link_; }
    int getHandle() const { return channel_.media()->getSocketHandle(); }

private:
    DataChannel channel_;
    const std::string deviceId_;
    std::optional<AlarmSessionLink> link_;
};

}  // namespace vexcore
