#include "pelorus/controller/DeviceSessionManager.h"

#include <chrono>
#include <tuple>
#include <utility>
#include <vector>

#include "platform/Clock.h"

namespace pelorus {
namespace {

using Session = quenor::SafePointer<SDKSession>;
using namespace std::chrono_literals;

constexpr std::int64_t second = 1'000'000;
constexpr std::int64_t heartbeatSeconds = 60;

auto identity(const DeviceInfoEx& device) {
    return std::make_tuple(device.getDeviceAddr().getIP(), device.getDeviceAddr().getPORT(), device.getUserID(),
                           device.getDeviceID(), device.getPassword());
}

bool isRunning(const std::future<int>& task) {
    return task.valid() && task.wait_for(0s) == std::future_status::timeout;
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
    sessions_.emplace(++lastHandle_, Entry{session, 0, {}});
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
    Entries removed;
    {
        const quenor::QNMutexGuard guard(lock_);
        removed.insert(sessions_.extract(handle));
    }
    const bool known = !removed.empty();
    end(std::move(removed));
    return known;
}

void DeviceSessionManager::removeAllSessions() {
    Entries removed;
    {
        const quenor::QNMutexGuard guard(lock_);
        removed.swap(sessions_);
    }
    end(std::move(removed));
}

void DeviceSessionManager::end(Entries entries) {
    std::vector<std::future<int>> logOuts;
    for (auto& [handle, entry] : entries) {
        logOuts.push_back(std::async([session = entry.session] { return session->logOut(); }));
    }
    const auto limit = std::chrono::steady_clock::now() + 1s;
    for (const auto& logOut : logOuts) logOut.wait_until(limit);
    for (auto& [handle, entry] : entries) entry.session->close();
}

int DeviceSessionManager::runHeartbeatRound() {
    const std::int64_t now = quenor::Clock::steady() / second;
    Entries dead;
    {
        const quenor::QNMutexGuard guard(lock_);
        for (auto next = sessions_.begin(); next != sessions_.end();) {
            const auto current = next++;
            auto& [session, lastHeartbeat, heartbeat] = current->second;
            if (session->isDead()) {
                dead.insert(sessions_.extract(current));
            } else if (now - lastHeartbeat > heartbeatSeconds && !isRunning(heartbeat)) {
                lastHeartbeat = now;
                heartbeat = std::async([session] { return session->sendHeartbeat(); });
            }
        }
    }
    for (auto& [handle, entry] : dead) entry.session->close();
    return 0;
}

}  // namespace pelorus
