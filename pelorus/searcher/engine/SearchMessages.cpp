#include "pelorus/searcher/engine/SearchMessages.h"

#include "pelorus/controller/SDKCommandParser.h"

namespace pelorus {

std::string packSearch(int commandId, std::uint16_t sequence) {
    std::string packet;
    SDKCommandParser::createCommand({.sequence = sequence, .commandId = std::uint32_t(commandId)}, {}, packet);
    return packet;
}

std::optional<DeviceSummaryInfo> readSearchAnswer(std::string_view datagram, std::optional<int> expected) {
    SDKCommandHeadInfo head;
    BodyList messages;
    if (!SDKCommandParser::parseCommand(datagram, head, messages)) return std::nullopt;
    if (expected && int(head.commandId) != *expected) return std::nullopt;
    const auto* summary = findDomain<DeviceSummaryInfo>(messages);
    return summary ? std::optional(*summary) : std::nullopt;
}

}  // namespace pelorus
