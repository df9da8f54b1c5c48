#include "vexcore/session/SecuritySession.h"

#include <algorithm>

#include "base/log/DebugPrinter.h"
#include "base/thread/WithinMemory.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/session/DeviceConnection.h"
#include "vexcore/session/LoginCommands.h"
#include "vexcore/session/Refusals.h"
#include "vexcore/session/SecuritySessionManager.h"

namespace vexcore {
namespace {

constexpr int mostUnanswered = 5;
constexpr int lentMs = 2000;  // whoever has lent his connection, or opens meanwhile, waits for the answer, too
constexpr std::int64_t betweenBeginnings = 10 * quenor::Second;  // of what an application opens together

}  // namespace

/// Others wait for its result, or look again when that is 0.
struct SecuritySession::Attempt {
    bool isDone = false;
    int result = 0;
    bool isUnwanted = false;  // the former login stays
};

DeviceInfoEx SecuritySession::getAccount() const {
    DeviceInfoEx account = device_;
    const std::lock_guard guard(mutex_);
    account.setPassword(password_.c_str());
    return account;
}

void SecuritySession::setPassword(const std::string& password, bool isSure) {
    const std::lock_guard guard(mutex_);
    if (password == password_) return;
    otherPassword_ = isSure ? std::exchange(password_, password) : password;
    refusedUntil_ = 0;
}

void SecuritySession::offerPassword(const std::string& password) {
    const std::lock_guard guard(mutex_);
    if (password != password_) otherPassword_ = password;
}

/// After the device has refused the account: whether there is another password to try, now in it.
bool SecuritySession::takeOtherPassword(DeviceInfoEx& account) {
    const std::lock_guard guard(mutex_);
    if (password_ == account.getPassword()) {  // else it has been changed meanwhile
        if (!otherPassword_) return false;
        std::swap(password_, *otherPassword_);
    }
    account.setPassword(password_.c_str());
    return true;
}

int SecuritySession::secure(const User& user, Wish wish) {
    std::unique_lock lock(mutex_);
    while (!user.isClosed) {
        if (state_ == State::sound) return 0;
        if (state_ == State::inDoubt && !user.ask) {
            if (!isHeldBack(wish)) refusedUntil_ = 0;  // he connects next, and may have to log in then
            return 0;
        }
        int result = 0;
        if (attempt_) {
            result = await(lock, attempt_, user.isClosed);
        } else if (state_ == State::inDoubt) {
            result = examine(lock, user.ask);
        } else if (isHeldBack(wish)) {
            result = refusal_;
        } else {
            result = await(lock, startLogIn(), user.isClosed);
        }
        if (result != 0) return result;
    }
    return Result::NotOpen;
}

bool SecuritySession::isHeldBack(Wish wish) {
    const std::int64_t now = quenor::Clock::steady();
    if (wish == Wish::ofApplication || now >= refusedUntil_) return false;
    if (wish == Wish::repeated) return true;
    const bool isShared = now < sharedUntil_;
    if (isShared) sharedUntil_ = now + betweenBeginnings;
    return isShared;
}

std::int64_t SecuritySession::getPause() const {
    return std::max<std::int64_t>(refusedUntil_ - quenor::Clock::steady(), 0);
}

void SecuritySession::doubt() {
    isProven_ = false;
    change(State::sound, State::inDoubt);
}

void SecuritySession::giveAway(std::uint16_t sessionId) {
    const std::lock_guard guard(mutex_);  // or a log-in that ends just now would be lost
    if (getSessionId() != sessionId) return;
    login_ = Login();
    lose();
}

int SecuritySession::use(User& user, const std::function<int()>& send) {
    int result = send();
    Login refused;
    if (result == Result::NoPrivilege) {
        change(State::sound, State::inDoubt);
        if (const int failure = secure(user, Wish::repeated)) return failure;
        refused = login_;
        result = send();
    }
    // Some devices say of every session id that they know it.
    const bool mayLogIn = result == Result::NoPrivilege && !std::exchange(user.hasLoggedInAnew, true);
    if (mayLogIn) result = useNewLogin(user, refused, send);
    if (result == 0) {
        isProven_ = true;
        change(State::inDoubt, State::sound);
    }
    return result;
}

/// For a command that was refused with a session id that the device seems to know. One at a time, as two could take
/// each other's new login for the former one.
int SecuritySession::useNewLogin(const User& user, const Login& refused, const std::function<int()>& send) {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return user.isClosed || (!attempt_ && !isOnTrial_); });
    if (user.isClosed || getLogin() != refused) {
        lock.unlock();
        return send();
    }
    if (isHeldBack(Wish::repeated)) return Result::NoPrivilege;
    const bool isFormerGood = isProven_;
    const AttemptPointer attempt = startLogIn();
    isOnTrial_ = true;
    int result = await(lock, attempt, user.isClosed) == 0 ? 0 : Result::NoPrivilege;
    attempt->isUnwanted = !attempt->isDone;
    const Login fresh = login_;
    if (result == 0) {
        lock.unlock();
        result = quenor::withinMemory("a command", send);  // others wait for its end
        lock.lock();
    }
    isOnTrial_ = false;
    changed_.notify_all();
    if (getLogin() != fresh) return result;
    // One is enough. If the new one was no help, that's the former, with which streams may have begun; unless the last
    // holder has left meanwhile, and the new one is given back already.
    const bool isFormerKept = result != 0 && isFormerGood && state_ != State::gone;
    if (isFormerKept) login_ = refused;
    // The device has one for each account, or may have restarted and given the former to somebody else.
    if (fresh.sessionId == refused.sessionId || (result == 0 && !isFormerGood)) return result;
    const std::uint16_t unneeded = (isFormerKept ? fresh : refused).sessionId;
    lock.unlock();
    const auto giveBack = [self = shared_from_this(), unneeded] {
        self->commands_.logOut(self->getAccount(), unneeded);
    };
    if (!commands_.start("LogOut", giveBack)) giveBack();  // without a thread, at the cost of whoever waits here
    return result;
}

int SecuritySession::await(std::unique_lock<std::mutex>& lock, AttemptPointer attempt,
                           const std::atomic<bool>& isClosed) {
    changed_.wait(lock, [&] { return isClosed || attempt->isDone; });
    return attempt->isDone ? attempt->result : Result::NotOpen;
}

void SecuritySession::wake() {
    const std::lock_guard guard(mutex_);
    changed_.notify_all();
}

void SecuritySession::finish(const AttemptPointer& attempt, int result) {
    attempt->isDone = true;
    attempt->result = result;
    attempt_ = nullptr;
    changed_.notify_all();
}

int SecuritySession::examine(std::unique_lock<std::mutex>& lock, const std::function<int()>& ask) {
    const auto attempt = attempt_ = std::make_shared<Attempt>();
    lock.unlock();
    const Login asked = login_;
    const int answer = quenor::withinMemory("a question about a login", ask);  // others wait for its end
    lock.lock();
    learn(asked, answer);
    // A device that takes connections and never answers this may not know the question, so a new login has to do.
    if (!isSilence(answer)) unanswered_ = 0;
    if (answer == Result::NothingReceived && ++unanswered_ >= mostUnanswered && asked == getLogin()) lose();
    const int silence = isSilence(answer) ? answer : 0;
    finish(attempt, silence == Result::NotOpen ? 0 : silence);  // his end says nothing about the device
    return silence;
}

void SecuritySession::learn(const Login& asked, int answer) {
    if (asked != getLogin()) return;
    if (answer == 0) {
        change(State::inDoubt, State::sound);
    } else if (isSilence(answer)) {
        doubt();
    } else {
        lose();
    }
}

int SecuritySession::keepAlive() {
    const Login asked = login_;
    int answer = Result::NotOpen;
    if (answersQuestions_) {  // or a connection would be lost over each
        answer = sayOverLent(
            [&](CommandChannel& lent) { return LoginCommands::keepAlive(lent, device_, asked.sessionId, lentMs); });
    }
    if (isSilence(answer)) answer = askApart();
    answersQuestions_ = !isSilence(answer);
    const std::lock_guard guard(mutex_);
    learn(asked, answer);
    return answer;
}

void SecuritySession::lend(const std::shared_ptr<DeviceConnection>& connection) {
    const std::lock_guard guard(mutex_);
    std::erase_if(lent_, [](const auto& former) { return former.expired(); });
    lent_.push_back(connection);
}

/// The result of the first connection that isn't in use.
int SecuritySession::useLent(const std::function<int(DeviceConnection&)>& use) {
    std::vector<std::weak_ptr<DeviceConnection>> all;
    {
        const std::lock_guard guard(mutex_);
        all = lent_;
    }
    int result = Result::NotOpen;
    for (const auto& lent : all) {
        const auto connection = lent.lock();
        if (connection) result = use(*connection);
        if (result != Result::NotOpen) break;
    }
    return result;
}

SecuritySession::AttemptPointer SecuritySession::startLogIn() {
    const auto attempt = attempt_ = std::make_shared<Attempt>();
    const auto start = [&] {
        const bool isStarted = commands_.start("LogIn", [self = shared_from_this(), attempt] { self->logIn(attempt); });
        return isStarted ? 0 : Result::NoThread;
    };
    if (const int failure = quenor::withinMemory("a login", start)) finish(attempt, failure);
    return attempt;
}

void SecuritySession::logIn(const AttemptPointer& attempt) {
    std::uint16_t sessionId = 0;
    const int result = quenor::withinMemory("a login", [&] {  // others wait for its end
        DeviceInfoEx account = getAccount();
        const int answer = commands_.logIn(account, sessionId);
        if (answer != Result::WrongPassword || !takeOtherPassword(account)) return answer;
        const int second = commands_.logIn(account, sessionId);
        if (second == Result::WrongPassword) takeOtherPassword(account);  // the first one again, for the next time
        return second;
    });
    if (result == 0) SecuritySessionManager::getInstance()->takeFromOthers(*this, sessionId);
    std::unique_lock lock(mutex_);
    if (result == 0) otherPassword_.reset();
    const bool isUnneeded = result == 0 && attempt->isUnwanted;
    if (result == 0 && !isUnneeded) {
        login_ = {++logins_, sessionId};
        state_ = State::sound;
        isProven_ = true;
    }
    // A failure says nothing about the session id that there is.
    const std::int64_t now = quenor::Clock::steady();
    refusal_ = refusalOf(result) == Refusal::ofAccount ? result : 0;
    refusedUntil_ = refusal_ == 0 ? 0 : now + pauseAfter(refusal_, 1, 0);
    sharedUntil_ = now + betweenBeginnings;
    finish(attempt, result);
    lock.unlock();
    if (isUnneeded) commands_.logOut(getAccount(), sessionId);
}

void SecuritySession::tell(const Login& login, const std::string& command,
                           const std::function<void(CommandChannel*)>& then) {
    const auto isMeant = [&] { return state_ != State::gone && getLogin() == login; };
    if (!isMeant()) return;
    const int result = useLent([&](DeviceConnection& lent) { return lent.tellBetween(command); });
    if (result != 0) commands_.tell(getAccount(), login.sessionId, command, isMeant, then);
}

int SecuritySession::askApart() { return commands_.keepAlive(getAccount(), getSessionId()); }

void SecuritySession::logOut(const std::function<bool()>& isNeeded, CommandChannel* over) {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return !attempt_; });
    if (state_ == State::gone || isNeeded()) return;
    const auto attempt = attempt_ = std::make_shared<Attempt>();
    const Login left = login_;
    state_ = State::gone;  // for whoever comes meanwhile
    lock.unlock();
    const int result = quenor::withinMemory("a log-out", [&] { return sayLogOut(over, isNeeded); });
    lock.lock();
    if (isSilence(result) && getLogin() == left) state_ = State::inDoubt;
    finish(attempt, 0);
}

void SecuritySession::repeatLogOut() {
    {
        const std::lock_guard guard(mutex_);
        if (state_ == State::gone && !attempt_) return;
    }
    commands_.logOut(getAccount(), getSessionId());
}

int SecuritySession::sayOverLent(const std::function<int(CommandChannel&)>& say) {
    return useLent([&](DeviceConnection& lent) { return commands_.sayOver(lent, say); });
}

int SecuritySession::sayLogOut(CommandChannel* over, const std::function<bool()>& isNeeded) {
    if (over) return LoginCommands::logOut(*over, getAccount(), Timeouts::answer);
    const int result =
        sayOverLent([&](CommandChannel& lent) { return LoginCommands::logOut(lent, getAccount(), lentMs); });
    return isSilence(result) && !isNeeded() ? commands_.logOut(getAccount(), getSessionId()) : result;
}

void SecuritySession::setAnsweredId(const std::string& id) {
    const std::string_view known = device_.getDeviceID();
    if (known.empty() || id.empty()) return;
    const std::string other = id == known ? std::string() : id;
    const std::lock_guard guard(mutex_);
    if (other == otherId_) return;
    otherId_ = other;
    if (!other.empty()) quenor::DebugPrinter::print(1, "%s calls itself %s\n", device_.getDeviceID(), other.c_str());
}

std::string SecuritySession::getOtherId() const {
    const std::lock_guard guard(mutex_);
    return otherId_;
}

}  // namespace vexcore
