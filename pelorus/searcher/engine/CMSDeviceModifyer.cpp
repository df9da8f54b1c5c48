#include "pelorus/searcher/engine/CMSDeviceModifyer.h"

#include <algorithm>

#include "base/Results.h"
#include "base/text/Strings.h"
#include "pelorus/controller/Exchange.h"
#include "pelorus/controller/FieldProtection.h"
#include "pelorus/controller/SDKCommandParser.h"
#include "pelorus/messages/EtAdapterType.h"
#include "pelorus/messages/EtIPProtoVer.h"
#include "pelorus/messages/EtResult.h"
#include "platform/Adapter.h"
#include "platform/Poll.h"

namespace pelorus {
namespace {

using quenor::GroupSockets;

constexpr std::uint32_t changeCommand = 32506;
constexpr std::uint32_t changeAnswer = 32505;
constexpr int silenceMs = 3000;           // then nobody answers any more
constexpr int longestMs = 4 * silenceMs;  // others may go on talking

}  // namespace

int CMSDeviceModifyer::setHostNetwork(quenor::IPVersion version, const HostNetwork& wanted, const User& account,
                                      const DeviceId& device) {
    wasSent_ = false;
    const auto login = enciphered(account);
    if (!login) return quenor::Result::CannotEncipher;
    BodyList body;
    pushDomain(*login, body);
    pushDomain(device, body);
    pushDomain(EtAdapterType(), body);
    pushDomain(EtIPProtoVer(wanted.getIPProtoVer()), body);
    pushDomain(wanted, body);
    const std::uint16_t sequence = nextCommandSequence();
    std::string packet;
    if (!SDKCommandParser::createCommand({.sequence = sequence, .commandId = changeCommand}, body, packet))
        return quenor::Result::CannotMakePacket;
    GroupSockets& sockets = version == quenor::IPVersion::v6 ? ipv6_ : ipv4_;
    int result = sendHostNetworkCommand(sockets, packet);
    wasSent_ = result == 0;
    if (wasSent_) result = recvResponeCommand(sockets, sequence, device);
    sockets.useAdapters({});
    return result;
}

void CMSDeviceModifyer::interrupt() {
    interrupted_ = true;
    ipv4_.wake();
    ipv6_.wake();
}

// One adapter is enough: the others may have no network.
int CMSDeviceModifyer::sendHostNetworkCommand(GroupSockets& sockets, const std::string& packet) {
    auto adapters = quenor::listAdapters();
    std::erase_if(adapters, [](const auto& adapter) { return adapter.kind != quenor::Adapter::Kind::ethernet; });
    const int result = sockets.useAdapters(adapters);
    return result != 0 ? result : sockets.send(packet);
}

// Searches use the same port, so much may come that is no answer to this command. And every device hears it: one that
// isn't meant may refuse it a moment before the right one obeys, so a refusal counts only when nobody does.
int CMSDeviceModifyer::recvResponeCommand(GroupSockets& sockets, std::uint16_t sequence, const DeviceId& device) {
    const quenor::PollDeadline end(longestMs);
    int failure = quenor::Result::NothingReceived;
    std::optional<int> answer;  // 0 once somebody has obeyed
    std::optional<quenor::PollDeadline> endAfterRefusal;
    const auto left = [&] { return endAfterRefusal ? std::min(end.left(), endAfterRefusal->left()) : end.left(); };
    while (!interrupted_ && left() > 0) {
        bool heard = false;
        sockets.receive(std::min(silenceMs, left()), [&](const GroupSockets::Datagram& datagram) {
            heard = true;
            const auto response = readResponse(datagram.bytes, sequence, device, failure);
            if (!response || answer == 0) return;
            if (response->code == 0 || response->isNamed) answer = response->code;
            if (!endAfterRefusal) endAfterRefusal.emplace(silenceMs);
        });
        if (answer == 0 || !heard) break;
    }
    return answer.value_or(failure);
}

/// What somebody has answered who may be the device; nothing, but a reason, when this is something else.
std::optional<CMSDeviceModifyer::Response> CMSDeviceModifyer::readResponse(const std::string& datagram,
                                                                           std::uint16_t sequence,
                                                                           const DeviceId& device, int& failure) {
    SDKCommandHeadInfo head;
    BodyList messages;
    failure = quenor::Result::DamagedPacket;
    if (!SDKCommandParser::parseCommand(datagram, head, messages)) return std::nullopt;
    failure = quenor::Result::UnexpectedResponse;
    if (head.commandId != changeAnswer || head.sessionId != 0 || head.sequence != sequence) return std::nullopt;
    const auto* id = findDomain<DeviceId>(messages);
    const bool isNamed = id && !id->getId().empty();
    if (isNamed && !quenor::equalsIgnoreCase(id->getId(), device.getId())) return std::nullopt;
    const auto* result = findDomain<EtResult>(messages);
    return Response{result ? result->getCode() : 0, isNamed};
}

}  // namespace pelorus
