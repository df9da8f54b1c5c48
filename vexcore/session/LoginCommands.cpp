#include "vexcore/session/LoginCommands.h"

#include <chrono>
#include <utility>

#include "base/thread/WithinMemory.h"
#include "vexcore/Results.h"
#include "vexcore/messages/LoginParam.h"
#include "vexcore/messages/SessionNumber.h"
#include "vexcore/protocol/Exchange.h"
#include "vexcore/protocol/Timeouts.h"
#include "vexcore/session/DeviceConnection.h"

namespace vexcore {
namespace {

using namespace std::chrono_literals;

constexpr int logInCommand = 2, logOutCommand = 3, keepAliveCommand = 17;

constexpr auto busyPause = 300ms;
constexpr auto busyLimit = 5s;

LoginParam loginOf(const DeviceInfoEx& device) {
    LoginParam login;
    login.setDeviceIP(device.getDeviceAddr().getIP());
    login.setDevicePort(device.getDeviceAddr().getPORT());
    login.setUserID(device.getUserID());
    login.setPassword(device.getPassword());
    return login;
}

/// Its heads name the device, as all do.
Exchange exchangeOver(CommandChannel& channel, const DeviceInfoEx& device, int answerMs) {
    ConfigureParam named;
    named.deviceId = device.getDeviceID();
    return {channel, answerMs, named};
}

}  // namespace

int LoginCommands::talk(const DeviceInfoEx& device, std::uint16_t sessionId,
                        const std::function<int(DeviceConnection&)>& task) {
    return quenor::withinMemory("a login", [&] {
        DeviceConnection connection(device, sessionId);
        return connections_.use(connection, [&] {
            const int result = connection.openForLogin();
            return result == 0 ? task(connection) : result;
        });
    });
}

int LoginCommands::sayOver(DeviceConnection& lent, const std::function<int(CommandChannel&)>& say) {
    return lent.sayBetween(
        [&](CommandChannel& channel) { return connections_.use(lent, [&] { return say(channel); }); });
}

int LoginCommands::logIn(const DeviceInfoEx& device, std::uint16_t& sessionId) {
    const auto ask = [&](DeviceConnection& connection) {
        const int result = exchangeOver(connection, device, Timeouts::answer).send(logInCommand, loginOf(device));
        if (result == 0) sessionId = connection.getAnsweredSessionId();
        return result;
    };
    for (const auto begin = std::chrono::steady_clock::now();;) {
        if (!mayLogIn_) return Result::NotOpen;
        constexpr std::uint16_t none = 0;
        const int result = talk(device, none, ask);
        if (result != Result::LoginUnderWay) return result;
        if (std::chrono::steady_clock::now() - begin > busyLimit) return Result::TookTooLong;
        std::unique_lock lock(mutex_);
        closed_.wait_for(lock, busyPause, [this] { return isClosed_; });
    }
}

int LoginCommands::logOut(const DeviceInfoEx& device, std::uint16_t sessionId) {
    return talk(device, sessionId,
                [&](DeviceConnection& connection) { return logOut(connection, device, Timeouts::answer); });
}

int LoginCommands::logOut(CommandChannel& channel, const DeviceInfoEx& device, int answerMs) {
    return exchangeOver(channel, device, answerMs).send(logOutCommand, loginOf(device));
}

int LoginCommands::keepAlive(const DeviceInfoEx& device, std::uint16_t sessionId) {
    return talk(device, sessionId, [&](DeviceConnection& connection) {
        return keepAlive(connection, device, sessionId, Timeouts::answer);
    });
}

int LoginCommands::keepAlive(CommandChannel& channel, const DeviceInfoEx& device, std::uint16_t sessionId,
                             int answerMs) {
    SessionNumber number;
    number.setNumber(sessionId);
    const int result = exchangeOver(channel, device, answerMs).send(keepAliveCommand, number);
    // A device that doesn't know the question, or refuses it without a reason, says nothing about the login. It refuses
    // what needs one, and a new one after each break would be one more that it has to keep.
    const bool saysNothing =
        result == Result::OtherCommand || result == Result::NotSupported || result == Result::UnexpectedResponse;
    return saysNothing ? 0 : result;
}

int LoginCommands::tell(const DeviceInfoEx& device, std::uint16_t sessionId, const std::string& command,
                        const std::function<bool()>& isMeant, const std::function<void(CommandChannel*)>& then) {
    return talk(device, sessionId, [&](DeviceConnection& connection) -> int {
        if (!isMeant()) return Result::NotOpen;
        const int result = connection.tell(command);
        if (result == 0) then(&connection);
        return result;
    });
}

bool LoginCommands::start(const std::string& name, std::function<void()> task) {
    const std::lock_guard guard(mutex_);
    return !isClosed_ && errands_.start(name, std::move(task));
}

void LoginCommands::close() {
    {
        const std::lock_guard guard(mutex_);
        isClosed_ = true;
        closed_.notify_all();
    }
    connections_.close();
    errands_.join();
}

}  // namespace vexcore
