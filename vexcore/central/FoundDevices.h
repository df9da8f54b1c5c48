#pragma once

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <string>

#include "base/thread/ListenerSlot.h"
#include "vexcore/IDeviceSearcherListener.h"
#include "vexcore/NetVideoDeviceInfo.h"

namespace vexcore {

/// Found devices that wait for an application's listener, each once: one that is found again meanwhile is reported as
/// it was last.
class FoundDevices {
public:
    void setListener(IDeviceSearcherListener* listener) { listener_.set(listener); }

    void open();
    /// Never waits. A device that is one too many is dropped; it will answer again.
    void put(const NetVideoDeviceInfo& device);
    /// Calls the listener until halt(), or until all is told after finish().
    void deliver();
    void halt();
    void finish();

private:
    using Place = std::pair<std::string, std::string>;  // devices that left the factory alike may have one id

    quenor::ListenerSlot<IDeviceSearcherListener> listener_;
    std::mutex mutex_;
    std::condition_variable changed_;
    std::map<Place, NetVideoDeviceInfo> waiting_;
    std::deque<Place> order_;
    bool isHalted_ = false;
    bool isFinished_ = false;
};

}  // namespace vexcore
