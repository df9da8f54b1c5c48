#include "vexcore/live/RtpChannel.h"

#include "platform/Poll.h"
#include "vexcore/protocol/CommandHead.h"

namespace vexcore {
namespace {

constexpr int mediaHole = 101, reportHole = 102;
constexpr int answerMs = 5000;
constexpr std::size_t longestDatagram = 65'535;
constexpr int noPorts = -202, notSent = -210, noAnswer = -213, wrongAnswer = -404, closed = -503;

bool sendTo(quenor::QNSocket& socket, const quenor::Endpoint& port, const std::string& command) {
    return socket.sendTo(command.data(), static_cast<int>(command.size()), port) == static_cast<int>(command.size());
}

/// Commands go bare here, without the frame that connections put around them.
int makeHole(quenor::QNSocket& socket, const quenor::Endpoint& port, int command) {
    if (!sendTo(socket, port, buildCommand(command, {}))) return notSent;
    const quenor::PollDeadline deadline(answerMs);
    std::string bytes(longestDatagram, '\0');
    quenor::Endpoint from;
    int count = 0;
    do {
        count = socket.recvFrom(bytes.data(), static_cast<int>(bytes.size()), &from, deadline.left());
        if (count < 0) return count == quenor::QNSocket::timedOut ? noAnswer : closed;
    } while (from.address != port.address);  // anybody may send there; routers change ports, but not the device's host
    ResponseCommand answer;
    if (const int result = answer.read({bytes.data(), static_cast<std::size_t>(count)})) return result;
    if (answer.command != command) return wrongAnswer;
    if (const int result = answer.resultOf(command)) return result;
    const ResponseCommand heard{.command = ResponseCommand::commandId};
    return sendTo(socket, port, buildCommand(ResponseCommand::commandId, heard.write())) ? 0 : notSent;
}

}  // namespace

int RtpChannel::open(const quenor::Endpoint& media, std::uint32_t clockRate) {
    auto sockets = std::make_unique<quenor::RtpSockets>(media.version);
    if (!sockets->open()) return noPorts;
    {
        const std::lock_guard guard(mutex_);
        if (isClosed_) return closed;
        opening_ = sockets.get();
    }
    quenor::Endpoint reports = media;
    ++reports.port;
    int result = makeHole(sockets->rtp, media, mediaHole);
    if (result == 0) result = makeHole(sockets->rtcp, reports, reportHole);

    const std::lock_guard guard(mutex_);
    opening_ = nullptr;
    if (isClosed_) return closed;
    if (result != 0) return result;
    session_ = std::make_unique<quenor::RtpSession>(std::move(sockets), clockRate);
    return session_->addDestination(media, reports.port) ? 0 : noPorts;
}

int RtpChannel::endedBy(int code) const {
    const std::lock_guard guard(mutex_);
    return isClosed_ ? closed : code;
}

void RtpChannel::close() {
    const std::lock_guard guard(mutex_);
    isClosed_ = true;
    if (opening_ != nullptr) {
        opening_->rtp.interrupt();
        opening_->rtcp.interrupt();
    }
    if (session_) session_->close();
}

}  // namespace vexcore
