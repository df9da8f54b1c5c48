#pragma once

#include <functional>
#include <mutex>
#include <set>

namespace vexcore {

class DeviceConnection;

/// The connections on which somebody may be waiting, so that an end from elsewhere reaches them all.
class ConnectionsInUse {
public:
    /// Runs a task that waits on the connection, and gives its result; Result::NotOpen once they are closed, and
    /// Result::NoRoom when memory runs out.
    int use(DeviceConnection& connection, const std::function<int()>& task);
    /// Closes them and every later one.
    void close();

private:
    std::mutex mutex_;
    std::set<DeviceConnection*> connections_;
    bool isClosed_ = false;
};

}  // namespace vexcore
