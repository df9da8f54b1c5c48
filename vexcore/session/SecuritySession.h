#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

class CommandChannel;
class DeviceConnection;
class LoginCommands;

/// The one login of an account at a device, shared by all objects that talk to it. This is how it is kept.
///
/// A login is sound when the device has given a session id. It gets into doubt when a connection had to be made anew,
/// as the device may have restarted, and when a command is refused for want of a login. Whoever comes next with a new
/// connection then asks the device, for all; a command that succeeds ends the doubt too. It is gone when the device
/// doesn't know the session id, or has given it to another account. Whoever comes next then logs in, for all.
///
/// Some devices refuse a command for want of a login and yet say that they know the session id. A new login is then on
/// trial: if the command succeeds with it, it stays, otherwise the former one does, where it had been of use.
class SecuritySession : public std::enable_shared_from_this<SecuritySession> {
public:
    SecuritySession(const DeviceInfoEx& device, LoginCommands& commands)
        : device_(device), commands_(commands), password_(device.getPassword()) {}

    /// As the first holder has named it; the account's password may be another one by now.
    const DeviceInfoEx& getDeviceInfo() const { return device_; }
    /// With its present password.
    DeviceInfoEx getAccount() const;
    /// The account has changed its password. Unless the device has said so, that is only tried when it refuses the old.
    void setPassword(const std::string& password, bool isSure);
    /// Somebody comes with this one, which was right once and may be so again. It's tried when the device refuses ours.
    void offerPassword(const std::string& password);
    /// Frames take it as they are sent, so a new log-in reaches connections that are open.
    std::uint16_t getSessionId() const { return getLogin().sessionId; }
    /// One log-in. Its session id doesn't tell it from those before: a device that has restarted counts anew.
    struct Login {
        std::uint32_t number = 0;
        std::uint16_t sessionId = 0;
        bool operator==(const Login&) const = default;
    };
    Login getLogin() const { return login_; }

    enum class State { sound, inDoubt, gone };
    State getState() const { return state_; }
    /// A connection has ended, or had to be made anew.
    void doubt();
    void lose() { state_ = State::gone; }
    /// The device has given this session id to somebody else, who mustn't be logged out.
    void giveAway(std::uint16_t sessionId);

    /// Somebody who needs the login.
    struct User {
        const std::atomic<bool>& isClosed;  ///< with wake(), ends what he waits for, with Result::NotOpen
        std::function<int()> ask;           ///< whether the device knows the session id: 0, a refusal, or silence
        bool hasLoggedInAnew = false;       ///< since he has this connection
    };
    /// Once the device has refused the account, each try counts towards locking it.
    enum class Wish {
        ofApplication,  ///< never has to wait
        begun,          ///< of what an application opens and what then connects by itself: many at once share a refusal
        repeated,       ///< has to wait
    };
    /// Sees to it that the device knows the session id: 0, or why it doesn't. Without a question, doubt is left to the
    /// next one who has a connection.
    int secure(const User& user, Wish wish);
    /// For how many microseconds repeated wishes have to wait.
    std::int64_t getPause() const;
    /// Sends a command by `send`, again when the device has refused it for want of a login. Result::NoPrivilege in the
    /// end means that the account lacks a right.
    int use(User& user, const std::function<int()>& send);
    void wake();

    /// A connection over which the following is said as well, while nobody uses it. Without one, each makes its own.
    void lend(const std::shared_ptr<DeviceConnection>& connection);

    /// Asks the device whether the login holds: 0, or why it isn't sure.
    int keepAlive();
    /// The same for a User, always over a connection of its own.
    int askApart();
    /// Sends a command that nothing answers, about what began with that login; unless there is another one by now.
    /// `then` may go on over the same connection, if there is one only for that.
    void tell(const Login& login, const std::string& command, const std::function<void(CommandChannel*)>& then);
    /// Unless somebody needs it by the time that it can.
    void logOut(const std::function<bool()>& isNeeded, CommandChannel* over);

    /// When the program ends and the device hasn't heard that, or not yet: over another connection, whatever hangs.
    void repeatLogOut();

    /// The id by which the device calls itself; told to whoever looks for a fault when it's another one than ours.
    void setAnsweredId(const std::string& id);
    /// Empty when it's ours.
    std::string getOtherId() const;

private:
    struct Attempt;
    using AttemptPointer = std::shared_ptr<Attempt>;

    bool takeOtherPassword(DeviceInfoEx& account);
    bool isHeldBack(Wish wish);
    void change(State from, State to) { state_.compare_exchange_strong(from, to); }
    int await(std::unique_lock<std::mutex>& lock, AttemptPointer attempt, const std::atomic<bool>& isClosed);
    int examine(std::unique_lock<std::mutex>& lock, const std::function<int()>& ask);
    void learn(const Login& asked, int answer);
    AttemptPointer startLogIn();
    void logIn(const AttemptPointer& attempt);
    int useNewLogin(const User& user, const Login& refused, const std::function<int()>& send);
    void finish(const AttemptPointer& attempt, int result);
    int useLent(const std::function<int(DeviceConnection&)>& use);
    int sayOverLent(const std::function<int(CommandChannel&)>& say);
    int sayLogOut(CommandChannel* over, const std::function<bool()>& isNeeded);

    const DeviceInfoEx device_;
    LoginCommands& commands_;
    std::atomic<Login> login_{Login()};
    std::atomic<State> state_{State::gone};
    std::atomic<bool> isProven_{false};  // a command, or the log-in, has succeeded since there was doubt

    mutable std::mutex mutex_;  // for moments
    std::condition_variable changed_;
    AttemptPointer attempt_;  // to change the state, on behalf of all
    std::uint32_t logins_ = 0;
    bool isOnTrial_ = false;  // a new login, beside the former one
    int unanswered_ = 0;      // questions about the login in a row
    int refusal_ = 0;         // of the account
    std::atomic<std::int64_t> refusedUntil_{0};
    std::int64_t sharedUntil_ = 0;  // by those who begin
    std::string otherId_;
    std::string password_;
    std::optional<std::string> otherPassword_;  // that may be the right one
    std::vector<std::weak_ptr<DeviceConnection>> lent_;
    std::atomic<bool> answersQuestions_{false};  // about the login, as far as we know
};

}  // namespace vexcore
