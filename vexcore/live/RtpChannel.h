#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>

#include "base/net/RtpSession.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/Results.h"
#include "vexcore/live/RtpFrameAssembler.h"

namespace vexcore {

/// Where media of a device come from. The device may have told an address of its inner network.
quenor::Endpoint findMediaPlace(const DeviceInfoEx& device, const quenor::Endpoint& told);

/// Media between a device, or a group, and this computer by RTP. It is opened once, and any thread may close it:
/// whoever opens it or waits for media then gets Result::NotOpen at once.
class RtpChannel {
public:
    ~RtpChannel() { close(); }

    /// A word to each of the device's two ports tells it where this computer is reached, and opens the way through
    /// routers in between. Only its own answers count. Result::CannotMakeSocket when this computer has no ports for it,
    /// Result::NothingReceived when the device doesn't answer there, Result::DamagedCommandBody when it answers
    /// something else. The clock rate is that of the media's timestamps, in hertz.
    int open(const quenor::Endpoint& media, std::uint32_t clockRate);
    /// Hears a group by the adapter that has the address. Result::NoSocket when that can't be. However many send to it,
    /// the host `wanted` is heard.
    int join(const quenor::Endpoint& group, const std::string& adapterAddress, std::uint32_t clockRate,
             const quenor::Endpoint& wanted);
    void close();

    // Once it is open.

    quenor::RtpSession& session() const { return *session_; }
    /// What the end of the session means: that somebody has closed it here, or the other code.
    int endedBy(int code) const { return isClosed_ ? Result::NotOpen : code; }
    /// The next packet of media, whose pieces it puts together: 0, Result::NothingReceived for none in time,
    /// Result::ConnectionLost when the device has left.
    int receive(AVPacketHead& head, Bytes& body, int timeoutMs);
    /// The last packet was of use, so its sender is to be heard on.
    void keepSender() { session_->keep(sender_); }

private:
    quenor::RtpSockets* makeSockets(quenor::IPVersion version);
    int start(std::uint32_t clockRate);

    std::atomic<bool> isClosed_{false};
    std::mutex mutex_;  // guards whose the sockets are, between close() and open()
    std::unique_ptr<quenor::RtpSockets> sockets_;
    std::unique_ptr<quenor::RtpSession> session_;
    RtpFrameAssembler frames_;  // the reading thread's alone, as is the next one
    std::uint32_t sender_ = 0;
};

}  // namespace vexcore
