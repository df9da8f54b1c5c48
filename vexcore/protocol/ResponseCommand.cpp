#include "vexcore/protocol/ResponseCommand.h"

#include "dictionary/engine/Bytes.h"
#include "vexcore/protocol/CommandHead.h"

namespace vexcore {
namespace {

constexpr std::size_t longestResponse = 512;

}  // namespace

int ResponseCommand::read(std::string_view bytes) {
    CommandHead head;
    if (!head.read(bytes)) return -402;
    if (head.commandId != commandId) return -401;
    quenor::ByteReader in(bytes.substr(CommandHead::length));
    const bool hasLength = bytes.size() <= longestResponse && head.bodyLength == in.left();
    return hasLength && in.read(command) && in.read(state) && in.read(code) ? 0 : -404;
}

std::string ResponseCommand::write() const {
    return quenor::ByteWriter().write(command).write(state).write(code).bytes();
}

int ResponseCommand::resultOf(int sentCommand) const {
    if (command != sentCommand) return -501;
    if (state != -1) return 0;
    return code == 0 ? -501 : code;
}

}  // namespace vexcore
