#include "vexcore/session/DeviceConnection.h"

#include <utility>

#include "base/Settings.h"
#include "base/net/AccessAddress.h"
#include "platform/Poll.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/messages/CommunicationModeResponse.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/Lzhuf.h"
#include "vexcore/protocol/ResponseCommand.h"
#include "vexcore/protocol/UdpCommandHead.h"

namespace vexcore {
namespace {

constexpr int modeQuery = 415;
constexpr int modeAnswer = 416;
constexpr int overTls = 1;

/// Many devices repeat a question's sequence number in the answer; the others say 1 each time, so ours begin above.
constexpr std::uint32_t unnumbered = 1;
constexpr std::uint32_t firstSequence = 1000;

/// Whether an answer is one to what was sent from `first` to `last`, and not one to an earlier question or of another
/// device.
bool belongsTo(std::uint32_t first, std::uint32_t last, const UdpCommandHead& answer, std::string_view command,
               std::string_view deviceId) {
    if (answer.ack - first > last - first && answer.ack != unnumbered) return false;
    CommandHead head;
    return deviceId.empty() || !head.read(command) || head.deviceId.empty() || head.deviceId == deviceId;
}

}  // namespace

DeviceConnection::DeviceConnection(const DeviceInfoEx& device, std::shared_ptr<SecuritySession> session)
    : device_(device), session_(std::move(session)), sequence_(firstSequence) {}

int DeviceConnection::open(int timeoutMs) {
    const std::lock_guard turn(turn_);
    connectTimeoutMs_ = timeoutMs;
    return connect();
}

void DeviceConnection::close() {
    isClosed_ = true;
    const std::lock_guard guard(transferMutex_);
    if (transfer_) transfer_->interrupt();
}

void DeviceConnection::close(const std::string& lastCommand) {
    if (const std::unique_lock turn(turn_, std::try_to_lock); turn && isUsable_ && !isClosed_ && !lastCommand.empty()) {
        sendFrame(lastCommand);
    }
    close();
}

void DeviceConnection::setBrief(bool on) {
    const std::lock_guard guard(transferMutex_);
    isBrief_ = on;
    if (transfer_) transfer_->setBrief(on);
}

std::string DeviceConnection::getLocalIp() {
    const std::lock_guard guard(transferMutex_);
    const auto address = transfer_ ? transfer_->getSocket().getLocalAddress() : std::nullopt;
    return address ? address->address : std::string();
}

quenor::Endpoint DeviceConnection::getPeer() {
    const std::lock_guard guard(transferMutex_);
    return transfer_ ? transfer_->getSocket().getAddress() : quenor::Endpoint();
}

/// After a failure. A closed connection has one reason, whatever it looked like.
int DeviceConnection::giveUp(int result) {
    isUsable_ = false;
    if (isClosed_) return -503;
    const bool isBroken = result == -204 || result == -210 || result == -212;
    if (session_ && isBroken) session_->setDoubtful(true);
    return result;
}

int DeviceConnection::connect() {
    const auto address = quenor::toEndpoint(quenor::accessAddressOf(device_, connectTimeoutMs_));
    {
        const std::lock_guard guard(transferMutex_);
        if (isClosed_) return -503;
        transfer_ = std::make_unique<quenor::StreamTransfer>(address.version, commandFraming);
        transfer_->setBrief(isBrief_);
    }
    if (const int result = transfer_->open()) return giveUp(result);
    if (const int result = transfer_->connectTimed(address, connectTimeoutMs_)) return giveUp(result);
    if (asksForMode_) {
        const int result = askForMode();
        if (result == -401) {  // an old device, which knows no such question
            asksForMode_ = false;
            return connect();
        }
        if (result != 0) return giveUp(result);
    }
    isUsable_ = true;
    return 0;
}

int DeviceConnection::askForMode() {
    std::string answer;
    const auto take = [&answer](std::string received) {
        answer = std::move(received);
        return NextStep{};
    };
    if (const int result = sendAndReceive(buildCommand(modeQuery, {}, device_.getDeviceID()), take, Timeouts::send)) {
        return result;
    }
    CommandHead head;
    if (!head.read(answer)) return -402;
    if (head.commandId != modeAnswer) {
        ResponseCommand response;
        if (const int result = response.read(answer)) return result;
        const int result = response.resultOf(modeQuery);
        return result == 0 ? -501 : result;
    }
    const std::string text = answer.substr(CommandHead::length);
    CommunicationModeResponse mode;
    if (!parseXmlString(text.substr(0, text.find('\0')), mode)) return -404;
    if (mode.getCommunicationMode() != overTls) return 0;
    return transfer_->getSocket().sslConnect() ? 0 : -20;
}

/// Nothing that nobody asked for has arrived, the end of the connection among it.
bool DeviceConnection::isClean() {
    std::string unasked;
    quenor::Endpoint from;
    const int result = transfer_->receiveCommand(unasked, 0, from);
    if (result == -212 && session_) session_->setDoubtful(true);  // as after a restart of the device
    return result == -213;
}

int DeviceConnection::prepare() {
    if (isClosed_) return -503;
    if (isUsable_ && isClean()) return 0;
    isUsable_ = false;
    return mayReconnect_ ? connect() : -212;
}

int DeviceConnection::exchange(const std::string& command, const AnswerTaker& take, int timeoutMs) {
    const std::lock_guard turn(turn_);
    if (const int result = prepare()) return result;
    const int result = sendAndReceive(command, take, timeoutMs);
    return result == 0 ? 0 : giveUp(result);
}

int DeviceConnection::sendFrame(std::string_view command, std::string_view behind) {
    UdpCommandHead head;
    head.sequence = ++sequence_;
    head.channelId = session_ ? session_->getSessionId() : 0;
    head.bodyLength = static_cast<std::uint32_t>(command.size());
    return transfer_->sendCommand(head.write().append(command).append(behind), {}, Timeouts::send);
}

int DeviceConnection::tell(const std::string& command, std::string_view behind) {
    const std::lock_guard turn(turn_);
    if (isClosed_) return -503;
    if (!isUsable_) return -210;
    const int result = sendFrame(command, behind);
    return result == 0 ? 0 : giveUp(result);
}

int DeviceConnection::startMedia(const std::string& command, const std::function<int()>& receive) {
    const std::lock_guard turn(turn_);
    if (const int result = prepare()) return result;
    const int result = sendFrame(command);
    return result == 0 ? receive() : giveUp(result);
}

void DeviceConnection::leaveTls() {
    if (!transfer_->getSocket().isSecured()) return;
    transfer_->getSocket().closeSsl();
    tlsRemainder_ = std::make_unique<quenor::TlsRemainder>();
}

int DeviceConnection::receiveMedia(std::span<char> room, int timeoutMs) {
    const quenor::PollDeadline deadline(timeoutMs);
    for (;;) {
        if (isClosed_) return -503;
        if (!isUsable_) return -212;
        const int count = transfer_->receiveBytes(room.data(), static_cast<int>(room.size()), deadline.left());
        if (count == quenor::QNSocket::timedOut) return -213;
        if (count < 0) return giveUp(-212);
        if (!tlsRemainder_) return count;
        const std::size_t left = tlsRemainder_->strip(room.data(), static_cast<std::size_t>(count));
        if (left > 0) return static_cast<int>(left);
    }
}

int DeviceConnection::receiveAll(std::span<char> room, int timeoutMs) {
    while (!room.empty()) {
        const int count = receiveMedia(room, timeoutMs);
        if (count < 0) return count;
        room = room.subspan(static_cast<std::size_t>(count));
    }
    return 0;
}

int DeviceConnection::sendMedia(std::string_view bytes, int timeoutMs) {
    const std::lock_guard turn(turn_);
    if (isClosed_) return -503;
    if (!isUsable_) return -210;
    const int result = transfer_->sendCommand(bytes, {}, timeoutMs);
    constexpr int noneSent = -211;
    return result == 0 || result == noneSent ? result : giveUp(result);
}

int DeviceConnection::sendSome(std::string_view bytes) {
    const std::lock_guard turn(turn_);
    if (isClosed_) return -503;
    if (!isUsable_) return -210;
    const int count = transfer_->getSocket().sendNonBlocking(bytes.data(), static_cast<int>(bytes.size()));
    if (count == quenor::QNSocket::wouldBlock) return 0;
    return count < 0 ? giveUp(-210) : count;
}

int DeviceConnection::hear(std::string& command, int timeoutMs) {
    if (isClosed_) return -503;
    if (!isUsable_) return -212;
    UdpCommandHead head;
    const int result = receive(head, command, timeoutMs);
    if (result == 0) heardSequence_ = head.sequence;
    return result == 0 || result == -213 ? result : giveUp(result);
}

std::string DeviceConnection::writeReply(const std::string& command) {
    UdpCommandHead head;
    head.sequence = head.ack = heardSequence_;
    head.channelId = session_ ? session_->getSessionId() : 0;
    head.bodyLength = static_cast<std::uint32_t>(command.size());
    return head.write().append(command);
}

int DeviceConnection::getSocketHandle() {
    const std::lock_guard guard(transferMutex_);
    return transfer_ ? transfer_->getSocket().getHandle() : -1;
}

bool DeviceConnection::setReceiveBuffer(int bytes) {
    const std::lock_guard guard(transferMutex_);
    return transfer_ && transfer_->getSocket().setRecvBufferSize(bytes);
}

bool DeviceConnection::setSendBuffer(int bytes) {
    const std::lock_guard guard(transferMutex_);
    return transfer_ && transfer_->getSocket().setSendBufferSize(bytes);
}

bool DeviceConnection::setLossTimeout(int milliseconds) {
    const std::lock_guard guard(transferMutex_);
    return transfer_ && transfer_->getSocket().setLossTimeout(milliseconds);
}

int DeviceConnection::sendAndReceive(const std::string& command, const AnswerTaker& take, int timeoutMs) {
    const std::uint32_t first = sequence_ + 1;
    for (NextStep step{false, command};;) {
        if (!step.command.empty()) {
            if (const int result = sendFrame(step.command)) return result;
        }
        if (step.isBroken) isUsable_ = false;
        if (step.isLast) return 0;

        const quenor::PollDeadline deadline(timeoutMs);
        UdpCommandHead head;
        std::string answer;
        while (true) {
            if (const int result = receive(head, answer, deadline.left())) return result;
            if (belongsTo(first, sequence_, head, answer, device_.getDeviceID())) break;
            if (deadline.left() == 0) return -213;  // wrong answers may come faster than they are read
        }
        answeredSessionId_ = head.channelId;
        step = take(std::move(answer));
    }
}

int DeviceConnection::receive(UdpCommandHead& head, std::string& command, int timeoutMs) {
    std::string packet;
    quenor::Endpoint from;
    if (const int result = transfer_->receiveCommand(packet, timeoutMs, from)) return result;
    if (!head.read(packet)) return -231;
    command = packet.substr(UdpCommandHead::length);
    if (!head.isCompressed) return 0;
    const std::size_t longest =
        isBrief_ ? quenor::StreamTransfer::longestBrief : quenor::Settings::instance().messageBytes;
    auto plain = unpackLzhuf(command, longest);
    if (!plain) return -236;
    command = std::move(*plain);
    return 0;
}

}  // namespace vexcore
