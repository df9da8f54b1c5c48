#include "pelorus/controller/DeviceSessionManager.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <tuple>

#include "base/thread/Singlton.h"
#include "platform/Thread.h"

namespace pelorus {
namespace {

using Session = quenor::SafePointer<SDKSession>;

using std::chrono::steady_clock;

constexpr std::chrono::milliseconds patience(1000);
constexpr std::chrono::milliseconds threadRetry(20);

auto identity(const DeviceInfoEx& device) {
    return std::make_tuple(device.getDeviceAddr().getIP(), device.getDeviceAddr().getPORT(), device.getUserID(),
                           device.getDeviceID(), device.getPassword());
}

/// Each on a thread of its own; where the system has none to give, as soon as it has.
void endAll(const std::vector<Session>& sessions) {
    std::mutex lock;
    std::condition_variable ended;
    std::size_t endedCount = 0;
    std::size_t startedCount = 0;
    std::vector<quenor::Thread> threads(sessions.size());
    const auto startNext = [&] {
        return threads[startedCount].start("LogOut", [&, session = sessions[startedCount].get()] {
            session->end();
            const std::lock_guard guard(lock);
            ++endedCount;
            ended.notify_one();
        });
    };

    std::size_t seen = 0;
    for (auto limit = steady_clock::now() + patience; seen < sessions.size() && steady_clock::now() < limit;) {
        while (startedCount < sessions.size() && startNext()) ++startedCount;
        std::unique_lock guard(lock);
        const auto retry = startedCount < sessions.size() ? steady_clock::now() + threadRetry : limit;
        if (!ended.wait_until(guard, retry, [&] { return endedCount > seen; })) continue;
        seen = endedCount;
        limit = steady_clock::now() + patience;
    }
    for (const Session& session : sessions) session->close();
}

}  // namespace

DeviceSessionManager& DeviceSessionManager::getInstance() { return quenor::lastingInstance<DeviceSessionManager>(); }

DeviceSessionManager::DeviceSessionManager()
    : heartbeatThread_({&DeviceSessionManager::runHeartbeatRound, this}, "SessionHeartBeatThread") {
    heartbeatThread_.setIdleTurns(5);
}

void DeviceSessionManager::endWork() {
    std::map<int, Session> sessions;
    {
        const std::lock_guard guard(lock_);
        stopped_ = true;
        sessions.swap(sessions_);
    }
    heartbeatThread_.stop();
    for (const auto& [handle, session] : sessions) session->close();
}

int DeviceSessionManager::addSession(const Session& session) {
    const std::lock_guard guard(lock_);
    if (!stopped_) heartbeatThread_.start();
    sessions_.emplace(++lastHandle_, session);
    return lastHandle_;
}

// What `out` held may end here, and that must not happen under the lock.
bool DeviceSessionManager::findSession(int handle, Session& out) {
    Session session;
    {
        const std::lock_guard guard(lock_);
        const auto found = sessions_.find(handle);
        if (found == sessions_.end()) return false;
        session = found->second;
    }
    out = session;
    return true;
}

bool DeviceSessionManager::findSession(const DeviceInfoEx& device, int& handle, Session& out) {
    Session session;
    {
        const std::lock_guard guard(lock_);
        const auto found = std::ranges::find_if(sessions_, [wanted = identity(device)](const auto& entry) {
            return identity(entry.second->getDeviceInfo()) == wanted;
        });
        if (found == sessions_.end()) return false;
        handle = found->first;
        session = found->second;
    }
    out = session;
    return true;
}

bool DeviceSessionManager::removeSession(int handle) {
    std::vector<Session> removed;
    {
        const std::lock_guard guard(lock_);
        const auto found = sessions_.find(handle);
        if (found == sessions_.end()) return false;
        removed.push_back(found->second);
        sessions_.erase(found);
    }
    endAll(removed);
    return true;
}

void DeviceSessionManager::removeAllSessions() {
    std::vector<Session> removed;
    {
        const std::lock_guard guard(lock_);
        for (const auto& [handle, session] : sessions_) removed.push_back(session);
        sessions_.clear();
    }
    endAll(removed);
}

int DeviceSessionManager::runHeartbeatRound() {
    std::vector<Session> living;
    std::vector<Session> dead;
    {
        const std::lock_guard guard(lock_);
        std::erase_if(sessions_, [&](const auto& entry) {
            const bool isDead = entry.second->isDead();
            (isDead ? dead : living).push_back(entry.second);
            return isDead;
        });
    }
    for (const Session& session : living) session->keepAlive();
    for (const Session& session : dead) session->close();
    return 0;
}

}  // namespace pelorus
