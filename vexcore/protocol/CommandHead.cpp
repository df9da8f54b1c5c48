#include "vexcore/protocol/CommandHead.h"

#include "base/text/CharSet.h"
#include "dictionary/engine/ByteFields.h"

namespace vexcore {
namespace {

constexpr std::size_t textWidth = 32;
constexpr std::size_t reservedBytes = 2;

}  // namespace

std::string CommandHead::write() const {
    quenor::ByteWriter out;
    out.write(commandId).write(version).writeText("", textWidth).writeText(deviceId, textWidth);
    out.write(charset).writeText("", reservedBytes).write(bodyLength);
    return out.bytes();
}

bool CommandHead::read(std::string_view command) {
    quenor::ByteReader in(command);
    std::string unused;
    return in.read(commandId) && in.read(version) && in.readBytes(textWidth, unused) &&
           in.readText(textWidth, deviceId) && in.read(charset) && in.readBytes(reservedBytes, unused) &&
           in.read(bodyLength);
}

std::string buildCommand(int commandId, std::string_view body, std::string_view deviceId, std::uint8_t version) {
    CommandHead head;
    head.commandId = commandId;
    head.version = version;
    head.deviceId = deviceId;
    head.charset = static_cast<std::uint8_t>(quenor::CharSet::getCharSet());
    head.bodyLength = static_cast<std::uint32_t>(body.size());
    return head.write().append(body);
}

}  // namespace vexcore
