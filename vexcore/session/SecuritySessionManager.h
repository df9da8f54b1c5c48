#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/thread/GThread.h"
#include "base/thread/Singlton.h"
#include "vexcore/session/ConnectionsInUse.h"
#include "vexcore/session/Errands.h"
#include "vexcore/session/SecuritySession.h"

namespace vexcore {

/// Keeps one login for each account at each device: the first holder logs in, the last one logs out. Logins, goodbyes
/// and keep-alives run side by side, and its lock is never held over the network.
///
/// It is never destroyed, since threads of the application may wait in it while the process ends, and objects of the
/// application may close later still. They get -503 then.
class SecuritySessionManager {
public:
    static SecuritySessionManager* getInstance();

    /// Holds the device's login, logging in if need be. `isCancelled` with wake() ends the wait with -503.
    int acquire(const DeviceInfoEx& device, const std::atomic<bool>& isCancelled,
                std::shared_ptr<SecuritySession>& out);
    void wake();
    /// Gives a hold back. The last one waits for the goodbye, for a second at most; a doubtful device isn't waited for.
    void release(const std::shared_ptr<SecuritySession>& session);
    struct Goodbye {
        std::shared_ptr<SecuritySession> session;
        std::string lastCommand;  ///< that the device hears before; nothing answers it
    };
    /// Gives several holds back side by side. All of that has one second together; what takes longer goes on behind the
    /// caller's back.
    void release(const std::vector<Goodbye>& goodbyes);

    /// What its thread does every few seconds: tells the devices that have heard nothing for half a minute. Gives 0.
    int keepAlive() { return keepAlive(quietLimit); }
    /// The same for those that have heard nothing for so many microseconds.
    int keepAlive(std::int64_t quietTime);

private:
    static constexpr std::int64_t quietLimit = 30'000'000;  // microseconds

    struct End;
    enum class State { out, entering, in, leaving };
    struct Entry {
        std::shared_ptr<SecuritySession> session;
        State state = State::out;
        int result = 0;  ///< of the last log-in
        int holders = 0;
        std::int64_t lastActive = 0;  ///< microseconds
        int failures = 0;             ///< keep-alives in a row
        bool isAsked = false;         ///< a keep-alive is under way
    };
    using EntryPointer = std::shared_ptr<Entry>;

    SecuritySessionManager();
    void endWork();
    EntryPointer find(const DeviceInfoEx& device) const;
    void drop(const EntryPointer& entry);
    void startLogIn(const EntryPointer& entry);
    void logIn(const EntryPointer& entry);
    static void settle(Entry& entry, int result);
    void logOut(const EntryPointer& entry);
    void tellAlive(const EntryPointer& entry);
    /// Runs a task with a connection of its own, which the end of the program breaks off.
    int talk(SecuritySession& session, int connectMs, const std::function<int(DeviceConnection&)>& task);
    template <class Request>
    int tell(SecuritySession& session, int command, const Request& request, int connectMs, int answerMs);

    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<EntryPointer> entries_;
    ConnectionsInUse talking_;
    bool isEnding_ = false;
    Errands errands_;
    quenor::GThread keepAliveThread_;
};

}  // namespace vexcore
