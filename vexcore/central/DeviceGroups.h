#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/net/GroupSockets.h"
#include "vexcore/session/Worker.h"

namespace vexcore {

constexpr int WhoIsThere = 21;  // the command that everybody answers

/// A command that came from somewhere: to the groups, or straight to this computer.
struct HeardCommand {
    std::string command;  ///< from its 76 bytes on; its length is right
    quenor::Endpoint from;
    bool isToQuestion = false;   ///< it came to where a question had left from
    std::uint32_t answered = 0;  ///< the number of a question, as most devices repeat it
};

/// Somebody who hears the groups. All calls come on the reading thread, which must never wait for an application.
class GroupMember {
public:
    virtual ~GroupMember() = default;

    virtual void hear(const HeardCommand& heard) = 0;
    /// About once a second, and less often while this computer can't keep up: whoever counts these calls doesn't take
    /// its own pauses for a device's silence.
    virtual void onSecond(quenor::GroupSockets&) {}
    /// Whether the devices are to be asked every ten seconds who they are.
    virtual bool isSearching() const { return true; }
};

/// The groups in which devices announce themselves, for everybody in this process: of two sockets at one port, only the
/// later one would get what a device sends straight to this computer. It hears them while somebody holds it.
class DeviceGroups {
public:
    /// Null when the ports can't be had; `result` says why.
    static std::shared_ptr<DeviceGroups> share(int& result);
    DeviceGroups();
    ~DeviceGroups() { reader_.stop(); }

    /// Asks the devices at once, if the member searches.
    void join(std::shared_ptr<GroupMember> member);
    void leave(const GroupMember& member);

    /// Has the reading thread do something with the sockets.
    void post(std::function<void(quenor::GroupSockets&)> task);

private:
    int open();
    void run();
    void doTasks();
    void search();
    void hear(const quenor::GroupSockets::Datagram& datagram);
    std::vector<std::shared_ptr<GroupMember>> getMembers();

    quenor::GroupSockets sockets_;  // the reading thread's, once it runs

    std::mutex mutex_;  // for moments
    std::vector<std::shared_ptr<GroupMember>> members_;
    std::vector<std::function<void(quenor::GroupSockets&)>> tasks_;
    bool isEnding_ = false;

    Worker reader_;
};

/// Hears the groups for a listener of an application, which it calls on a thread of its own.
class GroupService : public GroupMember {
public:
    /// A moment's work before each start.
    virtual void prepare() = 0;
    /// Returns soon after halt().
    virtual void deliver() = 0;
    virtual void halt() = 0;
};

/// Has a service hear the groups until its worker is stopped. 0 or an error code, Result::RunsAlready when it runs
/// already.
int startInGroups(Worker& worker, const std::string& name, const std::shared_ptr<GroupService>& service);

}  // namespace vexcore
