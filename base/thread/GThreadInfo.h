#pragma once

#include <atomic>
#include <cstdint>
#include <string>

namespace quenor {

/// What a worker thread tells about itself. The worker runs while the state is Running.
class GThreadInfo {
public:
    static constexpr int Running = 1;
    static constexpr int Stopped = 2;

    GThreadInfo() = default;
    GThreadInfo(int threadId, const std::string& threadName) : threadId_(threadId), threadName_(threadName) {}

    int getThreadId() const { return threadId_; }
    void setThreadId(int id) { threadId_ = id; }
    int getState() const { return state_; }
    void setState(int state) { state_ = state; }
    int getHeartbeatInterval() const { return heartbeatInterval_; }
    void setHeartbeatInterval(int interval) { heartbeatInterval_ = interval; }
    std::int64_t getAuxValue() const { return auxValue_; }
    void setAuxValue(std::int64_t value) { auxValue_ = value; }
    const std::string& getThreadName() const { return threadName_; }
    void setThreadName(const std::string& name) { threadName_ = name; }

    // The record as bytes, for a program that tells another one of its threads; nothing here does. Numbers in network
    // order, except for the state, which stays in this machine's, then the name up to the end. Both give -2, without
    // change, when the buffer is too short.

    std::uint32_t getBufferLength() const;
    /// The number of bytes written.
    int toBuffer(void* buffer, std::uint32_t length) const;
    int fromBuffer(const void* buffer, std::uint32_t length);

private:
    std::atomic<int> threadId_{0};
    std::atomic<int> state_{Stopped};
    std::atomic<int> heartbeatInterval_{60};
    std::int64_t auxValue_ = 0;
    std::string threadName_;
};

}  // namespace quenor
