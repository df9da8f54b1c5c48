#include "vexcore/protocol/ResponseCommand.h"

#include "base/log/DebugPrinter.h"
#include "dictionary/engine/ByteFields.h"
#include "vexcore/Results.h"
#include "vexcore/protocol/CommandHead.h"

namespace vexcore {
namespace {

constexpr std::size_t longestResponse = 512;

}  // namespace

int ResponseCommand::read(std::string_view bytes) {
    CommandHead head;
    if (!head.read(bytes)) return Result::DamagedCommandHead;
    if (head.commandId != commandId) return Result::OtherCommand;
    quenor::ByteReader in(bytes.substr(CommandHead::length));
    const bool hasLength = bytes.size() <= longestResponse && head.bodyLength == in.left();
    return hasLength && in.read(command) && in.read(state) && in.read(code) ? 0 : Result::DamagedCommandBody;
}

std::string ResponseCommand::write() const {
    return quenor::ByteWriter().write(command).write(state).write(code).bytes();
}

int ResponseCommand::resultOf(int sentCommand) const {
    if (command != sentCommand) return Result::UnexpectedResponse;
    return state == -1 ? resultOfRefusal(command, code) : 0;
}

int resultOfRefusal(int command, std::int32_t reason) {
    if (reason < 0) return reason;
    quenor::DebugPrinter::print(1, "Command %d was refused with the unknown code %d\n", command, reason);
    return Result::UnexpectedResponse;
}

}  // namespace vexcore
