#include "pelorus/controller/Transfers.h"

#include "base/Results.h"
#include "base/Settings.h"
#include "pelorus/controller/BinCommandParser.h"
#include "pelorus/controller/ICommandBodyParser.h"
#include "pelorus/controller/SDKCommandHeadInfo.h"

namespace pelorus {
namespace {

bool isXml(const SDKCommandHeadInfo& head) {
    return head.commandType != BinCommandParser::commandType && hasXmlBody(int(head.commandId));
}

std::optional<std::size_t> bodyLength(std::string_view bytes) {
    SDKCommandHeadInfo head;
    if (!head.read(bytes)) return std::nullopt;
    if (isXml(head) && head.payloadLength > quenor::Settings::instance().xmlBytes) return std::nullopt;
    return head.payloadLength;
}

}  // namespace

TCPTransfer::TCPTransfer(quenor::IPVersion version)
    : StreamTransfer(version, {SDKCommandHeadInfo::length, bodyLength, quenor::Result::DamagedCommandHead}) {}

}  // namespace pelorus
