#include "vexcore/session/SecuritySessionManager.h"

#include <algorithm>
#include <chrono>
#include <string_view>
#include <thread>

#include "platform/Clock.h"
#include "vexcore/messages/LoginParam.h"
#include "vexcore/messages/SessionNumber.h"
#include "vexcore/protocol/Exchange.h"
#include "vexcore/protocol/Timeouts.h"
#include "vexcore/session/DeviceConnection.h"

namespace vexcore {
namespace {

using namespace std::chrono_literals;

constexpr int logInCommand = 2;
constexpr int logOutCommand = 3;
constexpr int keepAliveCommand = 17;

constexpr int quickConnectMs = 500;
constexpr int quickAnswerMs = 2000;

constexpr int busy = -517;
constexpr auto busyPause = 300ms;
constexpr auto busyLimit = 5s;

constexpr auto goodbyeLimit = 900ms;
constexpr int mostFailures = 5;

/// Compared exactly, since passwords that differ in a letter's case are different; the address alone may.
bool isSameAccount(const DeviceInfoEx& a, const DeviceInfoEx& b) {
    return a.getDeviceAddr() == b.getDeviceAddr() && std::string_view(a.getUserID()) == b.getUserID() &&
           std::string_view(a.getPassword()) == b.getPassword() && std::string_view(a.getDeviceID()) == b.getDeviceID();
}

LoginParam loginOf(const DeviceInfoEx& device) {
    LoginParam login;
    login.setDeviceIP(device.getDeviceAddr().getIP());
    login.setDevicePort(device.getDeviceAddr().getPORT());
    login.setUserID(device.getUserID());
    login.setPassword(device.getPassword());
    return login;
}

}  // namespace

/// Ends the manager's work together with that of all singletons.
struct SecuritySessionManager::End : quenor::ISinglton {
    void endWork() override { getInstance()->endWork(); }
};

SecuritySessionManager* SecuritySessionManager::getInstance() {
    static SecuritySessionManager* const manager = [] {
        quenor::SingltonHolder::getInstance().addInstance(std::make_unique<End>());
        return new SecuritySessionManager;
    }();
    return manager;
}

SecuritySessionManager::SecuritySessionManager()
    : keepAliveThread_([this] { return keepAlive(); }, "SessionKeepAliveThread") {
    keepAliveThread_.setIdleTurns(10);
}

void SecuritySessionManager::endWork() {
    {
        const std::lock_guard guard(mutex_);
        isEnding_ = true;
        changed_.notify_all();
    }
    talking_.close();
    keepAliveThread_.stop();
    errands_.join();
}

SecuritySessionManager::EntryPointer SecuritySessionManager::find(const DeviceInfoEx& device) const {
    const auto found = std::ranges::find_if(
        entries_, [&](const EntryPointer& entry) { return isSameAccount(entry->session->getDeviceInfo(), device); });
    return found == entries_.end() ? nullptr : *found;
}

void SecuritySessionManager::drop(const EntryPointer& entry) { std::erase(entries_, entry); }

int SecuritySessionManager::acquire(const DeviceInfoEx& device, const std::atomic<bool>& isCancelled,
                                    std::shared_ptr<SecuritySession>& out) {
    std::unique_lock lock(mutex_);
    if (isEnding_) return -503;
    EntryPointer entry = find(device);
    if (!entry) {
        entry = std::make_shared<Entry>();
        entry->session = std::make_shared<SecuritySession>(device);
        entries_.push_back(entry);
    }
    ++entry->holders;
    if (entry->state == State::out || (entry->state == State::in && entry->session->isDoubtful())) startLogIn(entry);
    changed_.wait(lock, [&] { return isCancelled || isEnding_ || entry->state != State::entering; });

    const int result = isCancelled || isEnding_ ? -503 : entry->result;
    if (result == 0) {
        out = entry->session;
        lock.unlock();
        keepAliveThread_.start();
        return 0;
    }
    lock.unlock();
    release(entry->session);  // a log-in under way sees that nobody is left
    return result;
}

void SecuritySessionManager::wake() {
    const std::lock_guard guard(mutex_);
    changed_.notify_all();
}

void SecuritySessionManager::startLogIn(const EntryPointer& entry) {
    entry->state = State::entering;
    if (errands_.start("LogIn", [this, entry] { logIn(entry); })) return;
    settle(*entry, -12);
}

void SecuritySessionManager::logIn(const EntryPointer& entry) {
    SecuritySession& session = *entry->session;
    SecuritySession fresh(session.getDeviceInfo());  // others use the old session id until there is a new one
    const LoginParam login = loginOf(session.getDeviceInfo());
    int result = 0;
    for (const auto begin = std::chrono::steady_clock::now();;) {
        result = tell(fresh, logInCommand, login, Timeouts::connect, Timeouts::answer);
        if (result != busy) break;
        std::unique_lock lock(mutex_);
        if (changed_.wait_for(lock, busyPause, [&] { return isEnding_; })) break;
        if (std::chrono::steady_clock::now() - begin > busyLimit) {
            result = -15;
            break;
        }
    }
    if (result == 0) session.setSessionId(fresh.getSessionId());
    std::unique_lock lock(mutex_);
    settle(*entry, result);
    const bool isWanted = entry->holders > 0;
    if (!isWanted) drop(entry);
    changed_.notify_all();
    lock.unlock();
    if (!isWanted && entry->state == State::in) logOut(entry);
}

/// A failure says nothing about the session id that others have had from an earlier log-in, so they keep it.
void SecuritySessionManager::settle(Entry& entry, int result) {
    entry.state = result == 0 || entry.session->getSessionId() != 0 ? State::in : State::out;
    entry.result = result;
    entry.failures = 0;
    if (result == 0) entry.lastActive = quenor::Clock::steady();
    entry.session->setDoubtful(result != 0);
}

void SecuritySessionManager::logOut(const EntryPointer& entry) {
    tell(*entry->session, logOutCommand, loginOf(entry->session->getDeviceInfo()), quickConnectMs, quickAnswerMs);
    const std::lock_guard guard(mutex_);
    entry->state = State::out;
    changed_.notify_all();
}

void SecuritySessionManager::release(const std::shared_ptr<SecuritySession>& session) {
    std::unique_lock lock(mutex_);
    const auto found = std::ranges::find(entries_, session, &Entry::session);
    if (found == entries_.end()) return;
    const EntryPointer entry = *found;
    if (--entry->holders > 0) return;
    drop(entry);
    if (entry->state != State::in || isEnding_) return;
    entry->state = State::leaving;
    if (!errands_.start("LogOut", [this, entry] { logOut(entry); })) {
        lock.unlock();
        return logOut(entry);
    }
    if (session->isDoubtful()) return;
    changed_.wait_for(lock, goodbyeLimit, [&] { return isEnding_ || entry->state == State::out; });
}

void SecuritySessionManager::release(const std::vector<Goodbye>& goodbyes) {
    const auto end = std::chrono::steady_clock::now() + goodbyeLimit;
    const auto awaited = std::make_shared<std::size_t>(0);
    std::vector<std::shared_ptr<SecuritySession>> silent;  // no thread is left to say it
    std::unique_lock lock(mutex_);
    for (const Goodbye& goodbye : goodbyes) {
        const std::size_t count = goodbye.session->isDoubtful() ? 0 : 1;
        const bool started = !isEnding_ && errands_.start("Goodbye", [this, goodbye, awaited, count] {
            const auto tellLast = [&](DeviceConnection& connection) { return connection.tell(goodbye.lastCommand); };
            talk(*goodbye.session, quickConnectMs, tellLast);
            release(goodbye.session);
            const std::lock_guard guard(mutex_);
            *awaited -= count;
            changed_.notify_all();
        });
        if (started) {
            *awaited += count;
        } else {
            silent.push_back(goodbye.session);
        }
    }
    changed_.wait_until(lock, end, [&] { return isEnding_ || *awaited == 0; });
    lock.unlock();
    for (const auto& session : silent) release(session);
}

int SecuritySessionManager::keepAlive(std::int64_t quietTime) {
    const std::lock_guard guard(mutex_);
    const std::int64_t now = quenor::Clock::steady();
    for (const EntryPointer& entry : entries_) {
        if (entry->state != State::in || entry->isAsked || now - entry->lastActive < quietTime) continue;
        entry->isAsked = errands_.start("KeepAlive", [this, entry] { tellAlive(entry); });
    }
    return 0;
}

void SecuritySessionManager::tellAlive(const EntryPointer& entry) {
    SessionNumber number;
    number.setNumber(entry->session->getSessionId());
    const int result = tell(*entry->session, keepAliveCommand, number, quickConnectMs, quickAnswerMs);
    const std::lock_guard guard(mutex_);
    entry->isAsked = false;
    if (entry->state != State::in) return;
    entry->session->setDoubtful(result != 0);
    if (result == 0) {
        entry->lastActive = quenor::Clock::steady();
        entry->failures = 0;
        entry->result = 0;
    } else if (++entry->failures >= mostFailures) {
        entry->state = State::out;  // whoever holds it still has it; the next one logs in
        entry->result = result;
    }
}

int SecuritySessionManager::talk(SecuritySession& session, int connectMs,
                                 const std::function<int(DeviceConnection&)>& task) {
    // The connection has its own view of the session, since what happens to it says nothing about the login.
    const auto view = std::make_shared<SecuritySession>(session.getDeviceInfo());
    view->setSessionId(session.getSessionId());
    DeviceConnection connection(session.getDeviceInfo(), view);
    connection.setBrief(true);
    return talking_.use(connection, [&] {
        const int result = connection.open(connectMs);
        return result == 0 ? task(connection) : result;
    });
}

template <class Request>
int SecuritySessionManager::tell(SecuritySession& session, int command, const Request& request, int connectMs,
                                 int answerMs) {
    return talk(session, connectMs, [&](DeviceConnection& connection) {
        const int result = Exchange(connection, answerMs, {}).send(command, request);
        if (result == 0 && command == logInCommand) session.setSessionId(connection.getAnsweredSessionId());
        return result;
    });
}

}  // namespace vexcore
