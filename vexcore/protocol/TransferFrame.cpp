#include "vexcore/protocol/TransferFrame.h"

#include "vexcore/protocol/Lzhuf.h"

namespace vexcore {

std::string writeTransferFrame(UdpCommandHead head, std::string_view command, bool mayPack) {
    constexpr std::size_t longestPlain = 1376;
    std::string packed;
    if (mayPack && command.size() > longestPlain) packed = packLzhuf(command);
    head.isCompressed = !packed.empty() && packed.size() < command.size();
    if (head.isCompressed) command = packed;
    head.bodyLength = static_cast<std::uint32_t>(command.size());
    return head.write().append(command);
}

}  // namespace vexcore
