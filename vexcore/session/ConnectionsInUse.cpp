#include "vexcore/session/ConnectionsInUse.h"

#include "base/thread/WithinMemory.h"
#include "vexcore/Results.h"
#include "vexcore/session/DeviceConnection.h"

namespace vexcore {

int ConnectionsInUse::use(DeviceConnection& connection, const std::function<int()>& task) {
    const auto begin = [&] {
        const std::lock_guard guard(mutex_);
        if (!isClosed_) connections_.insert(&connection);
        return isClosed_ ? Result::NotOpen : 0;
    };
    if (const int failure = quenor::withinMemory("a connection", begin)) return failure;
    const int result = quenor::withinMemory("a connection", task);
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
