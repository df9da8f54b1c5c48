#include "pelorus/searcher/engine/CMSDeviceModifyer.h"

#include <algorithm>

#include "base/net/NetInterfaceTool.h"
#include "pelorus/controller/Exchange.h"
#include "pelorus/controller/FieldProtection.h"
#include "pelorus/controller/SDKCommandParser.h"
#include "pelorus/messages/EtAdapterType.h"
#include "pelorus/messages/EtIPProtoVer.h"
#include "pelorus/messages/EtResult.h"
#include "platform/Poll.h"

namespace pelorus {
namespace {

using quenor::SocketReadSelect;

constexpr std::uint32_t changeCommand = 32506;
constexpr std::uint32_t changeAnswer = 32505;
constexpr int silenceMs = 3000;           // then nobody answers any more
constexpr int longestMs = 4 * silenceMs;  // others may go on talking

}  // namespace

int CMSDeviceModifyer::setHostNetwork(quenor::IPVersion version, const HostNetwork& wanted, const User& account,
                                      const DeviceId& device) {
    const auto login = enciphered(account);
    if (!login) return -663;
    BodyList body;
    pushDomain(*login, body);
    pushDomain(device, body);
    pushDomain(EtAdapterType(), body);
    pushDomain(EtIPProtoVer(wanted.getIPProtoVer()), body);
    pushDomain(wanted, body);
    const std::uint16_t sequence = nextCommandSequence();
    std::string packet;
    if (!SDKCommandParser::createCommand({.sequence = sequence, .commandId = changeCommand}, body, packet)) return -234;
    int result = sendHostNetworkCommand(packet, deviceGroup(version));
    if (result == 0) result = recvResponeCommand(sequence);
    closeTransfers();
    return result;
}

void CMSDeviceModifyer::interrupt() {
    interrupted_ = true;
    select_.wake();
}

// One adapter is enough: the others may have no network.
int CMSDeviceModifyer::sendHostNetworkCommand(const std::string& packet, const quenor::Endpoint& group) {
    int failure = -214;
    for (const std::string& adapter : quenor::NetInterfaceTool::getAdapterNames()) {
        GroupTransfer& transfer = transfers_.emplace_back(group.version);
        int result = transfer.openForAnswers(group, adapter);
        if (result == 0) result = transfer.sendCommand(packet, group, 0);
        if (result == 0) {
            select_.add(transfer.getSocket().getHandle());
        } else {
            failure = result;
            transfers_.pop_back();
        }
    }
    return transfers_.empty() ? failure : 0;
}

// Searches use the same port, so much may come that is no answer to this command. And every device hears it: one that
// isn't meant may refuse it a moment before the right one obeys, so a refusal counts only when nobody does.
int CMSDeviceModifyer::recvResponeCommand(std::uint16_t sequence) {
    const quenor::PollDeadline end(longestMs);
    int failure = -213;
    std::optional<int> refusal;
    std::optional<quenor::PollDeadline> endAfterRefusal;
    const auto left = [&] { return endAfterRefusal ? std::min(end.left(), endAfterRefusal->left()) : end.left(); };
    while (!interrupted_ && left() > 0) {
        const int count = select_.wait(std::min(silenceMs, left()));
        if (count < 0) break;
        for (int i = 0; i < count; ++i) {
            SocketReadSelect::Event event;
            const int socket = select_.getEvent(i, event);
            for (GroupTransfer& transfer : transfers_) {
                if (transfer.getSocket().getHandle() != socket) continue;
                const auto result = readResponse(transfer, sequence, failure);
                if (result == 0) return 0;
                if (!result) continue;
                refusal = result;
                if (!endAfterRefusal) endAfterRefusal.emplace(silenceMs);
            }
        }
    }
    return refusal.value_or(failure);
}

/// What the device has answered; nothing, but a reason, when this is something else.
std::optional<int> CMSDeviceModifyer::readResponse(GroupTransfer& transfer, std::uint16_t sequence, int& failure) {
    std::string datagram;
    quenor::Endpoint from;
    if (transfer.receiveCommand(datagram, 0, from) != 0) return std::nullopt;
    SDKCommandHeadInfo head;
    BodyList messages;
    failure = -233;
    if (!SDKCommandParser::parseCommand(datagram, head, messages)) return std::nullopt;
    failure = -501;
    if (head.commandId != changeAnswer || head.sessionId != 0 || head.sequence != sequence) return std::nullopt;
    const auto* result = findDomain<EtResult>(messages);
    return result ? result->getCode() : 0;
}

void CMSDeviceModifyer::closeTransfers() {
    select_.removeAll();
    transfers_.clear();
}

}  // namespace pelorus
