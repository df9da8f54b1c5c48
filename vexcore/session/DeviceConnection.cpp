#include "vexcore/session/DeviceConnection.h"

#include <utility>

#include "base/Settings.h"
#include "base/net/AccessAddress.h"
#include "platform/Poll.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/messages/CommunicationModeResponse.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/Lzhuf.h"
#include "vexcore/protocol/UdpCommandHead.h"

namespace vexcore {
namespace {

constexpr int modeQuery = 415;
constexpr int modeAnswer = 416;
constexpr int overTls = 1;

/// Many devices repeat a question's sequence number in the answer; the others say 1 each time, so ours begin above.
constexpr std::uint32_t unnumbered = 1;
constexpr std::uint32_t firstSequence = 1000;

/// Whether an answer is one to this question, and not one to an earlier question or of another device.
bool belongsTo(const UdpCommandHead& question, const UdpCommandHead& answer, std::string_view command,
               std::string_view deviceId) {
    if (answer.ack != question.sequence && answer.ack != unnumbered) return false;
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
    if (const int result = sendAndReceive(buildCommand(modeQuery, {}, device_.getDeviceID()), answer, sendMs))
        return result;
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

int DeviceConnection::exchange(const std::string& command, std::string& answer, int timeoutMs) {
    const std::lock_guard turn(turn_);
    if (isClosed_) return -503;
    if (!isUsable_ || !isClean()) {
        if (const int result = connect()) return result;
    }
    const int result = sendAndReceive(command, answer, timeoutMs);
    return result == 0 ? 0 : giveUp(result);
}

int DeviceConnection::sendAndReceive(std::string_view command, std::string& answer, int timeoutMs) {
    UdpCommandHead question;
    question.sequence = ++sequence_;
    question.channelId = session_ ? session_->getSessionId() : 0;
    question.bodyLength = static_cast<std::uint32_t>(command.size());
    if (const int result = transfer_->sendCommand(question.write().append(command), {}, sendMs)) return result;

    const quenor::PollDeadline deadline(timeoutMs);
    UdpCommandHead head;
    while (true) {
        if (const int result = receive(head, answer, deadline.left())) return result;
        if (belongsTo(question, head, answer, device_.getDeviceID())) break;
        if (deadline.left() == 0) return -213;  // wrong answers may come faster than they are read
    }
    answeredWord_ = head.channelId;
    return 0;
}

int DeviceConnection::receive(UdpCommandHead& head, std::string& command, int timeoutMs) {
    std::string packet;
    quenor::Endpoint from;
    if (const int result = transfer_->receiveCommand(packet, timeoutMs, from)) return result;
    if (!head.read(packet)) return -231;
    command = packet.substr(UdpCommandHead::length);
    if (!head.isCompressed) return 0;
    auto plain = unpackLzhuf(command, quenor::Settings::instance().messageBytes);
    if (!plain) return -236;
    command = std::move(*plain);
    return 0;
}

}  // namespace vexcore
