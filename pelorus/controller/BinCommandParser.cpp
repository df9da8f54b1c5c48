#include "pelorus/controller/BinCommandParser.h"

#include "dictionary/engine/ByteFields.h"

namespace pelorus {

std::string BinCommandParser::createCommand(SDKCommandHeadInfo head, const BinCommandParam& param) {
    head.commandType = commandType;
    head.payloadLength = std::uint32_t(sizeof param.value + param.data.size());
    return quenor::ByteWriter().writeBytes(head.toBytes()).write(param.value).writeBytes(param.data).bytes();
}

bool BinCommandParser::parseCommand(std::string_view packet, SDKCommandHeadInfo& head, BinCommandParam& param) {
    if (!head.read(packet)) return false;
    quenor::ByteReader in(packet.substr(SDKCommandHeadInfo::length));
    return in.left() >= head.payloadLength && in.read(param.value) &&
           in.readBytes(head.payloadLength - sizeof param.value, param.data);
}

}  // namespace pelorus
