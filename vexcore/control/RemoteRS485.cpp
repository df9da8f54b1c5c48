#include "vexcore/RemoteRS485.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "dictionary/engine/ByteFields.h"
#include "vexcore/Results.h"
#include "vexcore/messages/RS485Close.h"
#include "vexcore/messages/RS485Open.h"
#include "vexcore/protocol/CommandBody.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

constexpr int closeCommand = 605;

}  // namespace

int RemoteRS485::openCOM(int port, int mode) {
    RS485Open request;
    request.setComId(port);
    request.setOpenMode(static_cast<std::uint8_t>(mode));
    const int result = device().send(604, request);
    if (result == 0) port_ = port;
    return result;
}

int RemoteRS485::write(const char* data, int length) {
    if (data == nullptr || length <= 0 || port_ == 0) return Result::InvalidParameter;
    constexpr std::size_t mostBytes = 1024;  // in one command
    constexpr std::int32_t value2 = 1;
    for (std::string_view left(data, static_cast<std::size_t>(length)); !left.empty();) {
        const std::string_view piece = left.substr(0, mostBytes);
        const std::string body = quenor::ByteWriter().writeCounted(piece).write(port_).write(value2).bytes();
        if (const int result = device().sendBytes(606, body)) return result;
        left.remove_prefix(piece.size());
    }
    return 0;
}

int RemoteRS485::closeCOM() {
    RS485Close request;
    request.setComId(port_);
    const int result = device().send(closeCommand, request);
    if (result == 0) port_ = 0;
    return result;
}

/// Another thread may open both anew before this is over, so the port's number stays.
void RemoteRS485::closeBoth() {
    RS485Close request;
    request.setComId(port_);
    std::string body;
    writeBody(refer(std::as_const(request)), commandRow(closeCommand), body);
    close(buildCommand(closeCommand, body, getDeviceInfo().getDeviceID()));
}

}  // namespace vexcore
