#include "pelorus/controller/DeviceSessionManager.h"

#include <chrono>
#include <future>
#include <tuple>

#include "platform/Clock.h"

namespace pelorus {
namespace {

using Session = quenor::SafePointer<SDKSession>;

constexpr std::int64_t second = 1'000'000;
constexpr std::int64_t heartbeatSeconds = 60;

auto identity(const DeviceInfoEx& device) {
    return std::make_tuple(device.getDeviceAddr().getIP(), device.getDeviceAddr().getPORT(), device.getUserID(),
                           device.getDeviceID(), device.getPassword());
}

}  // namespace

DeviceSessionManager& DeviceSessionManager::getInstance() {
    static DeviceSessionManager manager;
    return manager;
}

DeviceSessionManager::DeviceSessionManager()
    : heartbeatThread_({&DeviceSessionManager::runHeartbeatRound, this}, "SessionHeartBeatThread") {
    heartbeatThread_.setIdleTurns(5);
}

DeviceSessionManager::~DeviceSessionManager() {
    heartbeatThread_.stop();
    for (auto& [handle, entry] : sessions_) entry.session->close();
}

int DeviceSessionManager::addSession(const Session& session) {
    heartbeatThread_.start();
    const quenor::QNMutexGuard guard(lock_);
    sessions_.emplace(++lastHandle_, Entry{session, 0});
    return lastHandle_;
}

bool DeviceSessionManager::findSession(int handle, Session& out) {
    const quenor::QNMutexGuard guard(lock_);
    const auto found = sessions_.find(handle);
    if (found == sessions_.end()) return false;
    out = found->second.session;
    return true;
}

bool DeviceSessionManager::findSession(const DeviceInfoEx& device, int& handle, Session& out) {
    const quenor::QNMutexGuard guard(lock_);
    for (const auto& [number, entry] : sessions_) {
        if (identity(entry.session->getDeviceInfo()) != identity(device)) continue;
        handle = number;
        out = entry.session;
        return true;
    }
    return false;
}

bool DeviceSessionManager::removeSession(int handle) {
    std::vector<Session> removed;
    {
        const quenor::QNMutexGuard guard(lock_);
        const auto found = sessions_.find(handle);
        if (found == sessions_.end()) return false;
        removed.push_back(found->second.session);
        sessions_.erase(found);
    }
    end(removed);
    return true;
}

void DeviceSessionManager::removeAllSessions() {
    std::vector<Session> removed;
    {
        const quenor::QNMutexGuard guard(lock_);
        for (const auto& [handle, entry] : sessions_) removed.push_back(entry.session);
        sessions_.clear();
    }
    end(removed);
}

void DeviceSessionManager::end(const std::vector<Session>& sessions) {
    std::vector<std::future<int>> logOuts;
    logOuts.reserve(sessions.size());
    for (const Session& session : sessions) {
        logOuts.push_back(std::async([session] { return session->logOut(); }));
    }
    const auto limit = std::chrono::steady_clock::now() + std::chrono::milliseconds(500);
    for (const auto& logOut : logOuts) logOut.wait_until(limit);
    for (const Session& session : sessions) session->close();
}

int DeviceSessionManager::runHeartbeatRound() {
    const std::int64_t now = quenor::Clock::steady() / second;
    std::vector<Session> dead;
    {
        const quenor::QNMutexGuard guard(lock_);
        for (auto next = sessions_.begin(); next != sessions_.end();) {
            auto& [session, lastHeartbeat] = next->second;
            if (session->isDead()) {
                dead.push_back(session);
                next = sessions_.erase(next);
                continue;
            }
            if (now - lastHeartbeat > heartbeatSeconds) {
                lastHeartbeat = now;
                session->startHeartbeat();
            }
            ++next;
        }
    }
    for (const Session& session : dead) session->close();
    return 0;
}

}  // namespace pelorus
