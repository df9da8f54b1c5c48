/*
 * Turns the callbacks of a device search and of online watching into short texts that a test can
 * wait for and compare. The callbacks may come on another thread than the test's, so texts and
 * addresses share one mutex. A kept text wakes take(), which hands over what has come so far and
 * starts again from none.
 */
#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "vexcore/DeviceBaseInfo.h"
#include "vexcore/DeviceStateInfo.h"
#include "vexcore/IDeviceOnlineListener.h"
#include "vexcore/IDeviceSearcherListener.h"
#include "vexcore/NetVideoDeviceInfo.h"

namespace vexcore {

/// Keeps what listeners are told: "id address" of a found device, "id state" of one that comes or goes.
class Told : public IDeviceSearcherListener, public IDeviceOnlineListener {
public:
    std::function<void()> inside = [] {};  ///< done within each call

    int onDeviceFound(const NetVideoDeviceInfo& device) override {
        return keep(std::string(device.getDeviceId()) + ' ' + device.getLocalIp());
    }
    int onDeviceStateInfo(const DeviceStateInfo& state) override {
        {
            const std::lock_guard guard(mutex_);
            // Stored before the text is kept, so that whoever gets the text from take() finds the
            // address too.
            addresses_[state.getDeviceId()] = state.getDeviceAddr().getIP();
        }
        return keep(std::string(state.getDeviceId()) + ' ' + std::to_string(state.getOnlineState()));
    }
    int onDeviceBaseInfo(const DeviceBaseInfo&) override { return 0; }

    /// Waits until that many have come.
    std::vector<std::string> take(std::size_t count, std::chrono::seconds limit = std::chrono::seconds(20)) {
        std::unique_lock lock(mutex_);
        changed_.wait_for(lock, limit, [&] { return texts_.size() >= count; });
        // After the limit this gives what has come, which may be fewer than wanted; it can also be
        // more.
        return std::exchange(texts_, {});
    }

    std::string getAddress(const std::string& id) {
        const std::lock_guard guard(mutex_);
        // An unknown id gives an empty address and leaves an entry for it.
        return addresses_[id];
    }

private:
    int keep(const std::string& text) {
        {
            const std::lock_guard guard(mutex_);
            texts_.push_back(text);
            changed_.notify_all();
        }
        // Called without the mutex, so that the hook may itself call take() or getAddress(), which
        // lock it.
        inside();
        return 0;
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<std::string> texts_;
    std::map<std::string, std::string> addresses_;
};

}  // namespace vexcore
