#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "base/thread/GThread.h"
#include "platform/TimeUnits.h"
#include "vexcore/session/Goodbyes.h"
#include "vexcore/session/LoginCommands.h"
#include "vexcore/session/SecuritySession.h"

namespace vexcore {

/// Keeps one login for each account at each device: the first holder logs in, the last one logs out. SecuritySession
/// tells what happens in between. Logins, goodbyes and keep-alives run side by side, and its lock is never held over
/// the network.
///
/// The manager is never destroyed, since threads of the application may wait in it while the process ends, and objects
/// of the application may close later still. They get Result::NotOpen then.
class SecuritySessionManager {
public:
    static SecuritySessionManager* getInstance();
    SecuritySessionManager();

    /// Holds the account's login, whatever its state; null when the program ends.
    std::shared_ptr<SecuritySession> join(const DeviceInfoEx& device);
    /// Holds the account's login, logging in if need be. `isCancelled` with wake() ends the wait with Result::NotOpen.
    int acquire(const DeviceInfoEx& device, const std::atomic<bool>& isCancelled, std::shared_ptr<SecuritySession>& out,
                SecuritySession::Wish wish = SecuritySession::Wish::ofApplication);
    void wake();

    struct Goodbye {
        std::shared_ptr<SecuritySession> session;
        std::string lastCommand{};  ///< that the device hears before; nothing answers it
        /// With which that has begun what the command ends; without one, the present login.
        std::optional<SecuritySession::Login> login{};
    };
    /// Gives holds back side by side. All of that has one second together, or none where the login is in doubt; what
    /// takes longer goes on behind the caller's back. Whom a goodbye doesn't reach is told later.
    void release(std::span<const Goodbye> goodbyes) { sayGoodbye(goodbyes, true); }
    void release(const Goodbye& goodbye) { sayGoodbye({&goodbye, 1}, true); }
    void release(const std::shared_ptr<SecuritySession>& session) { release(Goodbye{session}); }
    /// Gives a hold back without waiting.
    void leave(const std::shared_ptr<SecuritySession>& session) {
        const Goodbye goodbye{session};
        sayGoodbye({&goodbye, 1}, false);
    }

    /// What its thread does every few seconds: tells the devices that have heard nothing for half a minute. Gives 0.
    int keepAlive() { return keepAlive(quietLimit); }
    /// Tells the devices that have heard nothing for so many microseconds.
    int keepAlive(std::int64_t quietTime);

    /// The account of this login has changed its password. All who hold it go on with the new one, and may come back
    /// with either. Unless the device has said so, both may be right.
    void changePassword(const SecuritySession& login, const std::string& password, bool isSure);

    /// Asks the device behind the caller's back whether the login still holds; its state tells.
    void ask(const SecuritySession& session);

    /// The device has given a session id to this login, so no other one has it any more.
    void takeFromOthers(const SecuritySession& owner, std::uint16_t sessionId);

    /// Gives all logins back when the process ends.
    void endWork();

private:
    static constexpr std::int64_t quietLimit = 30 * quenor::Second;

    struct Entry {
        std::shared_ptr<SecuritySession> session;
        std::set<std::string> passwords;  ///< by which its holders know the account
        int holders = 0;
        int leaving = 0;              ///< of these, who still has something to say
        std::int64_t lastActive = 0;  ///< microseconds
        int vainGoodbyes = 0;
        bool isTold = false;  ///< a keep-alive is under way
    };
    using EntryPointer = std::shared_ptr<Entry>;

    template <class Task>
    void forEach(const Task& task);
    EntryPointer find(const SecuritySession& session) const;
    static bool isKnownAs(const Entry& entry, const DeviceInfoEx& account);
    void sayGoodbye(std::span<const Goodbye> goodbyes, bool waits);
    Goodbyes::List write(std::span<const Goodbye> goodbyes);
    void leave(const EntryPointer& entry, const SecuritySession::Login& login, const std::string& lastCommand);
    bool isHeld(const Entry& entry);
    void logOut(const EntryPointer& entry, CommandChannel* over = nullptr);
    void tellAlive(const EntryPointer& entry);

    LoginCommands commands_;
    Goodbyes goodbyes_{commands_};
    std::mutex mutex_;  // for moments; no session's is taken under it
    std::vector<EntryPointer> entries_;
    bool isEnding_ = false;
    quenor::GThread keepAliveThread_;
};

}  // namespace vexcore
