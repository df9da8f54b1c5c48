#pragma once

#include <memory>
#include <mutex>

#include "base/net/RtpSession.h"

namespace vexcore {

/// Media to or from a device over RTP. A first word to each of its two ports tells the device where we are, and opens
/// the way through routers in between. It is opened once; any thread may close it, also while it opens.
class RtpChannel {
public:
    ~RtpChannel() { close(); }

    /// -202 when this computer has no ports for it, -213 when the device doesn't answer there, -404 when it answers
    /// something else.
    int open(const quenor::Endpoint& media, std::uint32_t clockRate);
    void close();

    /// Once it is open.
    quenor::RtpSession& session() { return *session_; }
    /// What the end of the session means: that somebody has closed it here, or the other code.
    int endedBy(int code) const;

private:
    mutable std::mutex mutex_;  // for moments
    bool isClosed_ = false;
    quenor::RtpSockets* opening_ = nullptr;
    std::unique_ptr<quenor::RtpSession> session_;
};

}  // namespace vexcore
