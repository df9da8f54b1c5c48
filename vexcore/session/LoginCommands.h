#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <string>

#include "base/thread/Errands.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/session/ConnectionsInUse.h"

namespace vexcore {

class CommandChannel;

/// What is said to a device about a login, over a connection of its own unless there is one. Results are 0, the code by
/// which the device refuses, or that of its silence.
class LoginCommands {
public:
    /// A device that is busy with another log-in is asked again for five seconds; then it's Result::TookTooLong.
    int logIn(const DeviceInfoEx& device, std::uint16_t& sessionId);
    int logOut(const DeviceInfoEx& device, std::uint16_t sessionId);
    int keepAlive(const DeviceInfoEx& device, std::uint16_t sessionId);
    // The same over a connection that is open.
    static int logOut(CommandChannel& channel, const DeviceInfoEx& device, int answerMs);
    static int keepAlive(CommandChannel& channel, const DeviceInfoEx& device, std::uint16_t sessionId, int answerMs);
    /// Says one of these over a connection that somebody has lent; Result::NotOpen while he uses it himself.
    int sayOver(DeviceConnection& lent, const std::function<int(CommandChannel&)>& say);
    /// Sends a command that nothing answers, if it is still meant by the time that it can; `then` may go on over the
    /// same connection.
    int tell(const DeviceInfoEx& device, std::uint16_t sessionId, const std::string& command,
             const std::function<bool()>& isMeant, const std::function<void(CommandChannel*)>& then);

    /// Has a thread of its own do any of that. False when there is none to be had.
    bool start(const std::string& name, std::function<void()> task);
    /// At the end of the program: from now on it's too late to log in, which gives Result::NotOpen.
    void endLogins() { mayLogIn_ = false; }
    /// After that: breaks all of it off, and whatever is begun later.
    void close();

private:
    int talk(const DeviceInfoEx& device, std::uint16_t sessionId, const std::function<int(DeviceConnection&)>& task);

    std::mutex mutex_;
    std::condition_variable closed_;
    bool isClosed_ = false;
    std::atomic<bool> mayLogIn_{true};
    ConnectionsInUse connections_;
    quenor::Errands errands_;
};

}  // namespace vexcore
