#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <utility>
#include <vector>

#include "vexcore/RemoteCamera3.h"

namespace vexcore {

/// Keeps what other threads tell, for the test's thread.
template <class Value>
class Log {
public:
    void add(Value value) {
        const std::lock_guard guard(mutex_);
        values_.push_back(std::move(value));
        changed_.notify_all();
    }
    /// All of them, once there are that many.
    std::vector<Value> await(std::size_t count) {
        std::unique_lock lock(mutex_);
        changed_.wait_for(lock, std::chrono::minutes(1), [&] { return values_.size() >= count; });
        return values_;
    }

private:
    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<Value> values_;
};

/// What a stream of the simulated device's first camera tells about itself.
struct MessageLog : IMessageListener {
    int onMessage(const char* deviceId, int cameraId, int code) override {
        EXPECT_STREQ(deviceId, "SIM-0001");
        EXPECT_EQ(cameraId, 1);
        if (react) react();
        codes.add(code);
        return 0;
    }
    std::vector<int> await(std::size_t count) { return codes.await(count); }

    std::function<void()> react;
    Log<int> codes;
};

}  // namespace vexcore
