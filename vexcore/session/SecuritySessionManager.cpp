#include "vexcore/session/SecuritySessionManager.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "base/thread/Singlton.h"
#include "base/thread/WithinMemory.h"
#include "platform/Clock.h"
#include "vexcore/Results.h"
#include "vexcore/session/SecuredAccounts.h"

namespace vexcore {
namespace {

constexpr int mostVainGoodbyes = 5;  // by then a device has forgotten the login by itself

/// The same inner address behind two routers belongs to two devices.
bool isSamePlace(const DeviceInfoEx& a, const DeviceInfoEx& b) {
    if (a.getDeviceAddr() != b.getDeviceAddr() || a.getRouterMappingEnableFlag() != b.getRouterMappingEnableFlag()) {
        return false;
    }
    return !a.getRouterMappingEnableFlag() || (std::string_view(a.getRouterAddr()) == b.getRouterAddr() &&
                                               a.getRouterMappingControlPort() == b.getRouterMappingControlPort());
}

bool isSameUser(const DeviceInfoEx& a, const DeviceInfoEx& b) {
    return isSamePlace(a, b) && std::string_view(a.getUserID()) == b.getUserID();
}

}  // namespace

SecuritySessionManager* SecuritySessionManager::getInstance() {
    return &quenor::lastingInstance<SecuritySessionManager>();
}

SecuritySessionManager::SecuritySessionManager()
    : keepAliveThread_([this] { return keepAlive(); }, "SessionKeepAliveThread") {
    keepAliveThread_.setIdleTurns(10);
}

void SecuritySessionManager::endWork() {
    std::vector<Goodbye> forgotten;                                           // by objects that nobody has closed
    const auto unheard = std::make_shared<std::vector<Goodbyes::Goodbye>>();  // by devices that were out of reach
    {
        const std::lock_guard guard(mutex_);
        isEnding_ = true;
        const std::int64_t now = quenor::Clock::steady();
        for (const EntryPointer& entry : entries_) {
            if (entry->holders != entry->leaving) {
                entry->holders = entry->leaving + 1;
                forgotten.push_back({entry->session});
            } else if (now - entry->lastActive >= Goodbyes::limit) {
                unheard->push_back({entry->session, [session = entry->session] { session->repeatLogOut(); }});
            }
        }
    }
    commands_.endLogins();
    goodbyes_.say(unheard, false);
    sayGoodbye(forgotten, false);
    goodbyes_.await();
    commands_.close();
    keepAliveThread_.stop();
}

std::shared_ptr<SecuritySession> SecuritySessionManager::join(const DeviceInfoEx& device) {
    EntryPointer entry;
    {
        const std::lock_guard guard(mutex_);
        if (isEnding_) return nullptr;
        const auto found =
            std::ranges::find_if(entries_, [&](const EntryPointer& known) { return isKnownAs(*known, device); });
        if (found == entries_.end()) {
            entry = std::make_shared<Entry>();
            entry->session = std::make_shared<SecuritySession>(device, commands_);
            entry->passwords.emplace(device.getPassword());
            entry->lastActive = quenor::Clock::steady();
            entries_.push_back(entry);
        } else {
            entry = *found;
        }
        ++entry->holders;
        entry->vainGoodbyes = 0;
    }
    quenor::withinMemory("a password", [&] { entry->session->offerPassword(device.getPassword()); });
    keepAliveThread_.start();
    return entry->session;
}

int SecuritySessionManager::acquire(const DeviceInfoEx& device, const std::atomic<bool>& isCancelled,
                                    std::shared_ptr<SecuritySession>& out, SecuritySession::Wish wish) {
    auto session = join(device);
    if (!session) return Result::NotOpen;
    const int result = quenor::withinMemory("a login", [&] { return session->secure({isCancelled, {}}, wish); });
    if (result == 0) {
        out = std::move(session);
    } else {
        release(session);
    }
    return result;
}

/// Without the lock, as a session takes its own, and without memory.
template <class Task>
void SecuritySessionManager::forEach(const Task& task) {
    std::unique_lock lock(mutex_);
    for (std::size_t left = entries_.size(); left > 0; --left) {  // from the back, as some may be forgotten meanwhile
        if (left > entries_.size()) continue;
        const EntryPointer entry = entries_[left - 1];
        lock.unlock();
        task(*entry->session);
        lock.lock();
    }
}

void SecuritySessionManager::wake() {
    forEach([](SecuritySession& session) { session.wake(); });
}

/// Compared exactly, since passwords that differ in a letter's case are different; the address alone may.
bool SecuritySessionManager::isKnownAs(const Entry& entry, const DeviceInfoEx& account) {
    const DeviceInfoEx& known = entry.session->getDeviceInfo();
    return isSameUser(known, account) && std::string_view(known.getDeviceID()) == account.getDeviceID() &&
           entry.passwords.contains(account.getPassword());
}

void SecuritySessionManager::changePassword(const SecuritySession& login, const std::string& password, bool isSure) {
    std::vector<std::shared_ptr<SecuritySession>> same;  // with the device's id, and without
    {
        const std::lock_guard guard(mutex_);
        const EntryPointer changed = find(login);
        if (!changed) return;
        std::erase_if(entries_, [&](const EntryPointer& entry) {  // somebody was too early with the new one
            return entry->holders == 0 && entry->session->getState() == SecuritySession::State::gone &&
                   entry->passwords.contains(password) &&
                   isSameUser(entry->session->getDeviceInfo(), login.getDeviceInfo());
        });
        const auto known = changed->passwords;
        for (const EntryPointer& entry : entries_) {
            const bool isSame =
                isSameUser(entry->session->getDeviceInfo(), login.getDeviceInfo()) &&
                std::ranges::any_of(known, [&](const auto& each) { return entry->passwords.contains(each); });
            if (!isSame) continue;
            entry->passwords.insert(password);
            same.push_back(entry->session);
        }
    }
    for (const auto& session : same) {
        SecuredAccounts::getInstance().addPassword(session->getAccount(), password);
        session->setPassword(password, isSure);
    }
}

void SecuritySessionManager::takeFromOthers(const SecuritySession& owner, std::uint16_t sessionId) {
    forEach([&](SecuritySession& other) {
        const bool isThere = isSamePlace(other.getDeviceInfo(), owner.getDeviceInfo());
        if (&other != &owner && isThere) other.giveAway(sessionId);
    });
}

SecuritySessionManager::EntryPointer SecuritySessionManager::find(const SecuritySession& session) const {
    const auto found =
        std::ranges::find_if(entries_, [&](const EntryPointer& entry) { return entry->session.get() == &session; });
    return found == entries_.end() ? nullptr : *found;
}

void SecuritySessionManager::sayGoodbye(std::span<const Goodbye> goodbyes, bool waits) {
    Goodbyes::List said;
    {
        const std::lock_guard guard(mutex_);
        // Destructors do this, so for want of memory everybody leaves in silence, and the devices are told later.
        quenor::withinMemory("goodbyes", [&] { said = write(goodbyes); });
        for (std::size_t i = 0; i < goodbyes.size(); ++i) {
            const EntryPointer entry = find(*goodbyes[i].session);
            if (said && entry && !goodbyes[i].lastCommand.empty()) {
                ++entry->leaving;
            } else if (entry && --entry->holders > 0 && said) {
                (*said)[i].say = nullptr;
            }
            if (said && (*said)[i].say) entry->lastActive = quenor::Clock::steady();
        }
    }
    if (!said) return;
    std::erase_if(*said, [](const Goodbyes::Goodbye& goodbye) { return !goodbye.say; });
    goodbyes_.say(said, waits);
}

Goodbyes::List SecuritySessionManager::write(std::span<const Goodbye> goodbyes) {
    const auto written = std::make_shared<std::vector<Goodbyes::Goodbye>>();
    for (const Goodbye& goodbye : goodbyes) {
        const EntryPointer entry = find(*goodbye.session);
        std::function<void()> say;
        if (entry && !goodbye.lastCommand.empty()) {
            const auto login = goodbye.login.value_or(goodbye.session->getLogin());
            say = [=, this] { leave(entry, login, goodbye.lastCommand); };
        } else if (entry) {
            say = [=, this] { logOut(entry); };
        }
        written->push_back({goodbye.session, std::move(say)});
    }
    return written;
}

/// Counts a holder off when the device has heard his last command. Over two connections, the log-out might come first,
/// and the command would be refused.
void SecuritySessionManager::leave(const EntryPointer& entry, const SecuritySession::Login& login,
                                   const std::string& lastCommand) {
    bool hasLeft = false;
    const auto countOff = [&](CommandChannel* over) {
        hasLeft = true;
        {
            const std::lock_guard guard(mutex_);
            --entry->holders;
            --entry->leaving;
        }
        logOut(entry, over);
    };
    quenor::withinMemory("a last command", [&] { entry->session->tell(login, lastCommand, countOff); });
    if (!hasLeft) countOff(nullptr);
}

bool SecuritySessionManager::isHeld(const Entry& entry) {
    const std::lock_guard guard(mutex_);
    return entry.holders > 0;
}

/// When nobody holds it any more.
void SecuritySessionManager::logOut(const EntryPointer& entry, CommandChannel* over) {
    SecuritySession& session = *entry->session;
    session.logOut([&] { return isHeld(*entry); }, over);
    const std::lock_guard guard(mutex_);
    if (entry->holders > 0) return;
    entry->lastActive = quenor::Clock::steady();
    const bool isGone = session.getState() == SecuritySession::State::gone;
    const bool isRefused = session.getPause() > 0;  // which counts for whoever comes next
    if (isGone ? !isRefused : ++entry->vainGoodbyes == mostVainGoodbyes) std::erase(entries_, entry);
}

int SecuritySessionManager::keepAlive(std::int64_t quietTime) {
    const std::lock_guard guard(mutex_);
    const std::int64_t now = quenor::Clock::steady();
    for (const EntryPointer& entry : entries_) {
        const bool isGone = entry->session->getState() == SecuritySession::State::gone;
        const bool isKept = entry->holders > 0 || entry->session->getPause() > 0;
        if ((isGone && isKept) || entry->isTold || now - entry->lastActive < quietTime) continue;
        entry->isTold = commands_.start("KeepAlive", [this, entry] { tellAlive(entry); });
    }
    return 0;
}

void SecuritySessionManager::ask(const SecuritySession& session) {
    const std::lock_guard guard(mutex_);
    const EntryPointer entry = find(session);
    if (!entry || entry->isTold) return;
    entry->isTold = commands_.start("KeepAlive", [this, entry] { tellAlive(entry); });
}

/// Or that the last one has left it, when the device hasn't heard that; or forgets it, when there is nothing to tell.
void SecuritySessionManager::tellAlive(const EntryPointer& entry) {
    const bool wasSound = entry->session->getState() == SecuritySession::State::sound;
    bool isAnswered = false;
    quenor::withinMemory("a keep-alive", [&] {
        isAnswered = isHeld(*entry) && entry->session->keepAlive() == 0;
        logOut(entry);
    });
    const std::lock_guard guard(mutex_);
    entry->isTold = false;
    if (isAnswered || !wasSound) entry->lastActive = quenor::Clock::steady();  // else it's soon tried once more
}

}  // namespace vexcore
