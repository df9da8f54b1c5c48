#include "pelorus/controller/SDKCommandParser.h"

#include <atomic>

#include "base/log/DebugPrinter.h"
#include "pelorus/controller/ICommandBodyParser.h"

namespace pelorus {

using quenor::DebugPrinter;

std::uint16_t nextCommandSequence() {
    static std::atomic<std::uint16_t> next{0};
    return next++;
}

bool SDKCommandParser::createCommand(SDKCommandHeadInfo head, const BodyList& messages, std::string& packet) {
    std::string body;
    if (!createBodyParser(int(head.commandId))->createCommandBody(messages, body)) {
        DebugPrinter::print(1, "SDKCommandParser::createCommand  nCommandId = %d createCommandBody failed \n",
                            int(head.commandId));
        return false;
    }
    head.commandType = 1;
    head.payloadLength = std::uint32_t(body.size());
    packet = head.toBytes() + body;
    return true;
}

bool SDKCommandParser::parseCommand(std::string_view packet, SDKCommandHeadInfo& head, BodyList& messages) {
    if (!head.read(packet) || packet.size() < SDKCommandHeadInfo::length + head.payloadLength) return false;
    DebugPrinter::print(3, "recv:nPayloadLength =%u\n\n", head.payloadLength);
    DebugPrinter::print(3, "recv:nCommandID =%u\n", head.commandId);
    const std::string_view body = packet.substr(SDKCommandHeadInfo::length, head.payloadLength);
    if (createBodyParser(int(head.commandId))->parseCommandBody(body, messages)) return true;
    DebugPrinter::print(1, "SDKCommandParser::parseCommand  nCommandId = %d parseCommandBody failed \n",
                        int(head.commandId));
    return false;
}

}  // namespace pelorus
