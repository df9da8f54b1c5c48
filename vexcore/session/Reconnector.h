#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "vexcore/session/SecuritySession.h"

namespace vexcore {

/// For whoever connects to a device by himself, again and again. It holds the account's login in between, so that a
/// short break costs none, and keeps the pauses that a device's refusals ask for. One thread uses it, any may end it.
class Reconnector {
public:
    Reconnector() = default;
    ~Reconnector() { end(); }
    Reconnector(const Reconnector&) = delete;
    Reconnector& operator=(const Reconnector&) = delete;

    /// The next try is the application's wish.
    void begin();
    /// Gives the login back, and ends a wait for it. Later tries give Result::NotOpen.
    void end();

    /// The result of `open`, whose own logins are repeated wishes; or the code by which the device has refused the
    /// account to another one who tries by himself, a moment ago.
    int connect(const DeviceInfoEx& device, const std::function<int()>& open);
    /// How many microseconds later to try again; `usual` is for a device that says nothing.
    std::int64_t pauseAfter(int code, std::int64_t usual);
    /// The id by which the device calls itself; empty when it's the one that we know.
    std::string getOtherId() const;

private:
    std::shared_ptr<SecuritySession> hold(const DeviceInfoEx& device);

    std::atomic<bool> isEnded_{false};
    std::atomic<bool> isRepeated_{false};
    int refusalsInARow_ = 0;

    mutable std::mutex mutex_;  // for moments
    DeviceInfoEx device_;
    std::shared_ptr<SecuritySession> session_;
};

}  // namespace vexcore
