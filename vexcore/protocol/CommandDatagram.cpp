#include "vexcore/protocol/CommandDatagram.h"

#include <utility>

#include "base/Settings.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/Lzhuf.h"
#include "vexcore/protocol/TransferFrame.h"

namespace vexcore {
namespace {

constexpr char startMark = '\xFF';
constexpr std::size_t largestUnpacked = 1 << 18;

}  // namespace

std::optional<CommandDatagram> CommandDatagram::read(std::string_view datagram) {
    CommandDatagram read;
    if (datagram.starts_with(startMark)) {
        UdpCommandHead& head = read.head.emplace();
        if (!head.read(datagram)) return std::nullopt;
        datagram.remove_prefix(UdpCommandHead::length);
        if (head.bodyLength != datagram.size()) return std::nullopt;
        if (head.isCompressed) {
            auto unpacked = unpackLzhuf(datagram, largestUnpacked);
            if (!unpacked) return std::nullopt;
            read.command = std::move(*unpacked);
        }
    }
    if (read.command.empty()) read.command = datagram;
    CommandHead command;
    if (!command.read(read.command) || command.bodyLength != read.command.size() - CommandHead::length) {
        return std::nullopt;
    }
    return read;
}

std::string CommandDatagram::write(std::string_view command, UdpCommandHead head) {
    return writeTransferFrame(head, command, quenor::Settings::instance().packDatagrams);
}

}  // namespace vexcore
