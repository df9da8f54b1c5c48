#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

#include "base/thread/QNMutex.h"
#include "pelorus/controller/BodyList.h"
#include "pelorus/controller/Transfers.h"
#include "pelorus/messages/DeviceInfoEx.h"
#include "platform/Thread.h"

namespace pelorus {

struct BinCommandParam;
struct SDKCommandHeadInfo;

/// The connection to one device that its controllers talk over. Any thread may use it; exchanges never interleave.
/// Results are 0, an error code of ours, or whatever code the device gave.
class SDKSession {
public:
    static constexpr int connectTimeoutMs = 3000;

    SDKSession(DeviceInfoEx device, std::unique_ptr<ITransfer> transfer, int receiveTimeoutMs = 5000);
    ~SDKSession() { interrupt(); }  // a heartbeat may wait

    /// With the name and password of the device record; -663 when they can't be enciphered. Connects first unless the
    /// transfer is connected.
    int logIn();
    int logOut();

    /// Sends a command and waits for its answer, whose messages are appended to reply, the result among them.
    int execute(int commandId, const BodyList& request, BodyList& reply);
    /// Sends a command and doesn't wait.
    int send(int commandId, const BodyList& request);

    /// Executes a command with a number and plain bytes in place of messages; the result is the number that comes back.
    int executeBinary(int value, int commandId, const void* data, int length);
    /// -10 when the answer is longer than the buffer.
    int executeBinary(int value, int commandId, void* buffer, int bufferLength, int& outLength);

    /// Tells the device that the session is still needed.
    int sendHeartbeat();
    /// Sends a heartbeat on a thread of its own, once a minute. Called more often, it makes up for what could not be
    /// started.
    void keepAlive();
    /// Whether the connection broke or three heartbeats in a row have failed.
    bool isDead() const { return heartbeatFailures_ >= 3; }

    /// Logs out after the exchange under way and closes, so that nothing goes out after the log-out.
    void end();
    /// Ends every call at once, and every later one.
    void interrupt() { transfer_->interrupt(); }
    /// Ends the connection at once, also under an exchange that waits for its answer. Later ones give -4.
    void close();

    const DeviceInfoEx& getDeviceInfo() const { return device_; }
    /// By which the device knows this session; 0 without a login.
    std::uint32_t getSessionId() const { return sessionId_; }

private:
    SDKCommandHeadInfo nextHead(int commandId) const;
    int sendPacket(const SDKCommandHeadInfo& head, const std::string& packet);
    int sendCommand(const SDKCommandHeadInfo& head, const BodyList& request);
    int receiveAnswer(const SDKCommandHeadInfo& request, std::string& packet);
    int receiveResponse(const SDKCommandHeadInfo& request, BodyList& reply);
    int exchangeBinary(int commandId, const BinCommandParam& request, BinCommandParam& answer);
    int noteBreak(int result);

    const DeviceInfoEx device_;
    const std::unique_ptr<ITransfer> transfer_;
    const int receiveTimeoutMs_;
    quenor::QNMutex lock_;
    std::atomic<std::uint32_t> sessionId_{0};
    std::atomic<bool> ending_{false};
    std::atomic<int> heartbeatFailures_{0};

    std::mutex heartbeatLock_;  // for what follows
    bool heartbeatWaits_ = false;
    std::int64_t lastHeartbeat_ = 0;  // in seconds
    quenor::Thread heartbeat_;
};

}  // namespace pelorus
