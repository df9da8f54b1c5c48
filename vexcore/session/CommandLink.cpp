#include "vexcore/session/CommandLink.h"

#include <utility>

#include "base/Settings.h"
#include "base/thread/WithinMemory.h"
#include "platform/NetSocket.h"
#include "platform/Poll.h"
#include "vexcore/Results.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/messages/CommunicationModeResponse.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/Lzhuf.h"
#include "vexcore/protocol/ResponseCommand.h"
#include "vexcore/protocol/Timeouts.h"
#include "vexcore/protocol/TransferFrame.h"

namespace vexcore {
namespace {

constexpr int modeQuery = 415;
constexpr int modeAnswer = 416;
constexpr int overTls = 1;

}  // namespace

CommandLink::CommandLink(quenor::IPVersion version, std::function<std::uint16_t()> sessionId)
    : transfer_(version, commandFraming), sessionId_(std::move(sessionId)) {}

void CommandLink::setBrief(bool on) {
    isBrief_ = on;
    transfer_.setBrief(on);
}

int CommandLink::negotiate(const std::string& deviceId) {
    std::string answer;
    const auto take = [&answer](std::string received) {
        answer = std::move(received);
        return NextStep{};
    };
    if (const int result = exchange(buildCommand(modeQuery, {}, deviceId), take, Timeouts::send)) return result;
    CommandHead head;
    if (!head.read(answer)) return Result::DamagedCommandHead;
    if (head.commandId != modeAnswer) {
        ResponseCommand response;
        if (const int result = response.read(answer)) return result;
        const int result = response.resultOf(modeQuery);
        return result == 0 ? Result::UnexpectedResponse : result;
    }
    const std::string text = answer.substr(CommandHead::length);
    CommunicationModeResponse mode;
    if (!parseXmlString(text.substr(0, text.find('\0')), mode)) return Result::DamagedCommandBody;
    if (mode.getCommunicationMode() != overTls) return 0;
    return transfer_.getSocket().sslConnect() ? 0 : Result::TlsFailed;
}

int CommandLink::exchange(const std::string& command, const AnswerTaker& take, int timeoutMs) {
    const int result = send(command);
    return result == 0 ? takeAnswers(take, timeoutMs) : result;
}

int CommandLink::send(std::string_view command, std::string_view behind) {
    UdpCommandHead head;
    head.sequence = ++sequence_;
    head.channelId = sessionId_();
    const bool mayPack = quenor::Settings::instance().packCommands;
    return transfer_.sendCommand(writeTransferFrame(head, command, mayPack).append(behind), {}, Timeouts::send);
}

int CommandLink::takeAnswers(const AnswerTaker& take, int timeoutMs) {
    for (const std::uint32_t first = sequence_;;) {
        std::string answer;
        if (const int result = receiveAnswer(first, answer, timeoutMs)) return result;
        const NextStep step = take(std::move(answer));
        if (!step.command.empty()) {
            if (const int result = send(step.command)) return result;
        }
        if (step.isBroken) isSpoilt_ = true;
        if (step.isLast) return 0;
    }
}

int CommandLink::receiveAnswer(std::uint32_t first, std::string& answer, int timeoutMs) {
    quenor::PollDeadline deadline(timeoutMs);
    UdpCommandHead head;
    do {
        if (const int result = receive(head, answer, deadline.left())) return result;
        if (isLate(first, head.ack)) continue;
        answeredSessionId_ = head.channelId;
        return 0;
    } while (deadline.allowsAnother());
    return Result::NothingReceived;
}

/// Many devices repeat the number of a question; others say 0 or 1 each time, or count by themselves. The first answer
/// shows it, as nothing can be late yet.
bool CommandLink::isLate(std::uint32_t first, std::uint32_t answered) {
    const bool isRepeated = repeats(first, answered);
    if (numbers_ == Numbers::unknown) numbers_ = isRepeated ? Numbers::repeated : Numbers::ownCount;
    return numbers_ == Numbers::repeated && !isRepeated;
}

bool CommandLink::isClean() {
    std::string unasked;
    quenor::Endpoint from;
    UdpCommandHead head;
    quenor::PollDeadline now(0);
    int result = 0;
    do {
        result = transfer_.receiveCommand(unasked, 0, from);
    } while (result == 0 && hasNumberedAnswers() && head.read(unasked) && repeats(firstSequence, head.ack) &&
             now.allowsAnother());
    return !isSpoilt_ && packed_.empty() && result == Result::NothingReceived && !transfer_.hasPart();
}

bool CommandLink::isForsaken() {
    constexpr int oneMayBeUnderWay = 1;
    return quenor::countUnansweredProbes(transfer_.getSocket().getHandle()) > oneMayBeUnderWay;
}

int CommandLink::hear(std::string& command, int timeoutMs) {
    UdpCommandHead head;
    const int result = receive(head, command, timeoutMs);
    if (result == 0) heardSequence_ = head.sequence;
    return result;
}

std::string CommandLink::writeReply(const std::string& command) const {
    UdpCommandHead head;
    head.sequence = head.ack = heardSequence_;
    head.channelId = sessionId_();
    return writeTransferFrame(head, command, quenor::Settings::instance().packCommands);
}

int CommandLink::receive(UdpCommandHead& head, std::string& command, int timeoutMs) {
    return quenor::withinMemory("what a device says", [&]() -> int {
        std::string packet = std::exchange(packed_, {});
        const bool hasWaited = !packet.empty();
        quenor::Endpoint from;
        if (!hasWaited) {
            if (const int result = transfer_.receiveCommand(packet, timeoutMs, from)) return result;
        }
        if (!head.read(packet)) return Result::DamagedHead;
        command = packet.substr(UdpCommandHead::length);
        if (!head.isCompressed) return 0;
        if (timeoutMs == 0 && !hasWaited && plainLengthOf(command) > quenor::StreamTransfer::longestBrief) {
            packed_ = std::move(packet);
            return Result::NothingReceived;
        }
        const std::size_t longest =
            isBrief_ ? quenor::StreamTransfer::longestBrief : quenor::Settings::instance().messageBytes;
        auto plain = unpackLzhuf(command, longest);
        if (!plain) return Result::CannotUnpack;
        command = std::move(*plain);
        return 0;
    });
}

}  // namespace vexcore
