#include "vexcore/session/ConnectionsInUse.h"

#include "vexcore/Results.h"
#include "vexcore/session/DeviceConnection.h"

namespace vexcore {

int ConnectionsInUse::use(DeviceConnection& connection, const std::function<int()>& task) {
    {
        const std::lock_guard guard(mutex_);
        if (isClosed_) return Result::NotOpen;
        connections_.insert(&connection);
    }
    const int result = task();
    const std::lock_guard guard(mutex_);
    connections_.erase(&connection);
    return result;
}

void ConnectionsInUse::close() {
    const std::lock_guard guard(mutex_);
    isClosed_ = true;
    for (DeviceConnection* connection : connections_) connection->close();
}

}  // namespace vexcore
