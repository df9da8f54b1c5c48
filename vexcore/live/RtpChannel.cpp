/*
 * Brings RTP media from a device or a group to this computer and puts the pieces together into
 * packets. open() exchanges a command with the device on both ports, and join() enters a group
 * without asking. Either way the sockets begin in sockets_, and start() moves them into session_,
 * which receive() then reads. The mutex and isClosed_ let close() reach whichever of the two holds
 * the sockets. receive() uses session_ unchecked, so it needs a successful open() or join() first.
 */
#include "vexcore/live/RtpChannel.h"

#include <algorithm>
#include <string_view>
#include <system_error>

#include "base/net/AccessAddress.h"
#include "base/text/Strings.h"
#include "platform/Poll.h"
#include "vexcore/Results.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/ResponseCommand.h"
#include "vexcore/protocol/Timeouts.h"

namespace vexcore {
namespace {

constexpr int mediaHole = 101, reportHole = 102;
constexpr int repeatMs = 1000;
// The length field of UDP has 16 bits, so no datagram is longer than this buffer and none is cut
// off.
constexpr std::size_t longestDatagram = 65'535;
constexpr int socketBufferSize = 1 << 20;

bool send(quenor::QNSocket& socket, const std::string& command, const quenor::Endpoint& port) {
    return socket.sendTo(command.data(), static_cast<int>(command.size()), port) == static_cast<int>(command.size());
}

/// Waits for an answer from that host, whose port may be a router's: 0, or a negative code.
int hearAnswer(quenor::QNSocket& socket, quenor::Endpoint& device, int timeoutMs, ResponseCommand& answer) {
    // One deadline covers all datagrams, so strangers' packets and early media can't prolong the
    // wait.
    quenor::PollDeadline deadline(timeoutMs);
    std::string datagram(longestDatagram, '\0');
    do {
        quenor::Endpoint from;
        const int length = socket.recvFrom(datagram.data(), static_cast<int>(datagram.size()), &from, deadline.left());
        // The two codes steer makeHole(): NothingReceived makes it ask again, while NotOpen ends
        // its loop.
        if (length < 0) return length == quenor::QNSocket::timedOut ? Result::NothingReceived : Result::NotOpen;
        // In a do-while loop, continue goes to the condition, so the deadline is tested after each
        // skipped datagram too.
        if (from.address != device.address) continue;
        if (answer.read({datagram.data(), static_cast<std::size_t>(length)}) != 0) continue;  // media, before it
        // The caller's endpoint is changed on purpose. If port 5000 was asked and the answer comes
        // from 40012, whatever is sent next goes to 40012.
        device.port = from.port;
        return 0;
    } while (deadline.allowsAnother());
    return Result::NothingReceived;
}

/// Datagrams are lost at times, so the device is asked again each second. Commands go bare here, without the frame that
/// connections put around them.
int makeHole(quenor::QNSocket& socket, int command, quenor::Endpoint& device) {
    const quenor::PollDeadline deadline(Timeouts::answer);
    ResponseCommand answer;
    int result = Result::NothingReceived;
    while (result == Result::NothingReceived && deadline.left() > 0) {
        if (!send(socket, buildCommand(command, {}), device)) return Result::CannotSend;
        // The wait is the shorter of a second and what is left: with 2500 ms left and no answer,
        // it listens for 1000, 1000 and 500 ms, asking before each.
        result = hearAnswer(socket, device, std::min(deadline.left(), repeatMs), answer);
    }
    if (result != 0) return result;
    if (answer.command != command) return Result::DamagedCommandBody;
    if (const int refused = answer.resultOf(command)) return refused;
    // The answer is confirmed to the port it came from, and a confirmation that can't be sent
    // counts as failure.
    const ResponseCommand thanks{.command = ResponseCommand::commandId};
    return send(socket, buildCommand(ResponseCommand::commandId, thanks.write()), device) ? 0 : Result::CannotSend;
}

}  // namespace

quenor::Endpoint findMediaPlace(const DeviceInfoEx& device, const quenor::Endpoint& told) {
    // With router mapping the told address is one of the inner network, so just its port is used,
    // together with the address by which the device is reached.
    const bool isTold = !told.address.empty() && !device.getRouterMappingEnableFlag();
    // IPv6 addresses that begin with fe80 hold on one link only and need a zone after a percent
    // sign to say which adapter leads there.
    const bool isOfLink = quenor::equalsIgnoreCase(std::string_view(told.address).substr(0, 4), "fe80");
    const bool lacksZone = isOfLink && told.address.find('%') == std::string::npos;
    if (isTold && !lacksZone) return told;
    const auto access = quenor::toEndpoint(quenor::accessAddressOf(device));
    if (!isTold) return {access.address, told.port, access.version};
    // Which adapter leads to an address of the link alone, only this side knows: the one by which the device is
    // reached.
    const std::size_t zone = std::min(access.address.find('%'), access.address.size());
    return {told.address + access.address.substr(zone), told.port, told.version};
}

quenor::RtpSockets* RtpChannel::makeSockets(quenor::IPVersion version) {
    const std::lock_guard guard(mutex_);
    // Under the lock either close() came first and no sockets are made, or it comes later and
    // finds them to interrupt. The null pointer of the first case tells the caller to give up.
    if (!isClosed_) sockets_ = std::make_unique<quenor::RtpSockets>(version);
    return sockets_.get();
}

int RtpChannel::open(const quenor::Endpoint& media, std::uint32_t clockRate) {
    const auto address = quenor::NetAddress::parse(media.address, media.port, media.version);
    if (!address) return Result::CannotSend;
    quenor::Endpoint device = quenor::Endpoint::of(*address), reports = device;
    // The reports have the port after the media by RTP custom: 5000 for media means 5001 for
    // reports.
    ++reports.port;
    quenor::RtpSockets* const sockets = makeSockets(media.version);
    if (!sockets) return Result::NotOpen;
    if (!sockets->open()) return endedBy(Result::CannotMakeSocket);
    int result = makeHole(sockets->rtp, mediaHole, device);
    if (result == 0) result = makeHole(sockets->rtcp, reportHole, reports);
    if (result == 0) result = start(clockRate);
    // If close() interrupted one of these steps, endedBy() replaces its error with NotOpen.
    if (result != 0) return endedBy(result);
    // Both ports are those the answers came from, so behind a router they need not follow each
    // other.
    session_->addDestination(device, reports.port);
    return 0;
}

int RtpChannel::join(const quenor::Endpoint& group, const std::string& adapterAddress, std::uint32_t clockRate,
                     const quenor::Endpoint& wanted) {
    quenor::RtpSockets* const sockets = makeSockets(group.version);
    if (!sockets) return Result::NotOpen;
    if (!sockets->join(group, adapterAddress)) return endedBy(Result::NoSocket);
    const int result = start(clockRate);
    // The wanted host is set after start(), which creates the session.
    if (result == 0) session_->want(wanted);
    return result;
}

int RtpChannel::start(std::uint32_t clockRate) try {
    const std::lock_guard guard(mutex_);
    if (isClosed_) return Result::NotOpen;
    // Set before the move below, which leaves sockets_ empty. The lock covers both, so close()
    // finds either the sockets here or the finished session.
    sockets_->rtp.setRecvBufferSize(socketBufferSize);
    session_ = std::make_unique<quenor::RtpSession>(std::move(sockets_), clockRate);
    return 0;
} catch (const std::system_error&) {  // the session needs one descriptor more
    return Result::CannotMakeSocket;
}

void RtpChannel::close() {
    {
        const std::lock_guard guard(mutex_);
        // Set under the lock, so start() can't create a session afterwards, and session_ may be
        // read below without it.
        isClosed_ = true;
        if (sockets_) {
            // The sockets are interrupted but not destroyed, because the opening thread may still
            // be using them through its plain pointer.
            sockets_->rtp.interrupt();
            sockets_->rtcp.interrupt();
        }
    }
    if (session_) session_->close();  // no other one comes any more
}

int RtpChannel::receive(AVPacketHead& head, Bytes& body, int timeoutMs) {
    constexpr int piecesOfAFrame = 1000;
    quenor::PollDeadline deadline(timeoutMs);
    quenor::RtpPacket piece;
    do {
        const int result = session_->receive(piece, deadline.left());
        if (result == quenor::RtpSession::timedOut) return Result::NothingReceived;
        if (result != 0) return endedBy(Result::ConnectionLost);
        sender_ = piece.source;
        // Any result but 0 means that no packet is complete yet. Pieces already taken stay in
        // frames_ after a timeout, so the next call goes on with them.
        if (frames_.take(piece, head, body) == 0) return 0;
    } while (deadline.allowsAnother(piecesOfAFrame));
    return Result::NothingReceived;
}

}  // namespace vexcore
