#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "base/net/StreamTransfer.h"
#include "vexcore/protocol/Exchange.h"
#include "vexcore/session/SecuritySession.h"

namespace vexcore {

struct UdpCommandHead;

/// A connection to a device over which commands go. Any thread may use it; exchanges take turns. A connection on which an
/// answer is still owed is given up, and the next exchange begins with a fresh one: no late answer serves another question.
class DeviceConnection : public CommandChannel {
public:
    static constexpr int connectMs = 3000;
    static constexpr int sendMs = 3000;

    /// Without a session the device takes only what needs no login.
    explicit DeviceConnection(const DeviceInfoEx& device, std::shared_ptr<SecuritySession> session = {});
    ~DeviceConnection() override { close(); }

    /// Connects and asks how the device wants to be talked to; over TLS, if it says so.
    int open(int timeoutMs = connectMs);
    int exchange(const std::string& command, std::string& answer, int timeoutMs) override;
    /// Ends what other threads wait for, at once and for good. Later exchanges give -503.
    void close();

    /// The word in the head of the last answer.
    std::uint16_t getAnsweredWord() const { return answeredWord_; }

private:
    int connect();
    int askForMode();
    int sendAndReceive(std::string_view command, std::string& answer, int timeoutMs);
    int receive(UdpCommandHead& head, std::string& command, int timeoutMs);
    bool isClean();
    int giveUp(int result);

    const DeviceInfoEx device_;
    const std::shared_ptr<SecuritySession> session_;
    int connectTimeoutMs_ = connectMs;

    std::mutex turn_;  // held for an exchange; close() doesn't need it
    bool isUsable_ = false;
    bool asksForMode_ = true;
    std::uint32_t sequence_;

    std::mutex transferMutex_;  // between close() and the making of the transfer
    std::unique_ptr<quenor::StreamTransfer> transfer_;
    std::atomic<bool> isClosed_{false};
    std::atomic<std::uint16_t> answeredWord_{0};
};

}  // namespace vexcore
