#include "vexcore/central/CMSRequestHandler.h"

#include "base/net/AddressTool.h"
#include "dictionary/engine/BinaryForm.h"
#include "vexcore/DeviceAccessParam.h"
#include "vexcore/DeviceInfo.h"
#include "vexcore/DeviceSummaryInfo.h"
#include "vexcore/DeviceWorkState.h"
#include "vexcore/HeartbeatParam.h"
#include "vexcore/Results.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/ResponseCommand.h"

namespace vexcore {
namespace {

constexpr int registration = 8, registrationAnswer = 9, heartbeat = 10, heartbeatAnswer = 11;
constexpr int ackTimeout = 5, timeoutCount = 5;
constexpr std::size_t idWidth = 32, codeWidth = 10;
constexpr std::size_t unusedWidth = 36;  // behind the code, zero

/// False for a command of another kind.
bool isKind(const std::string& command, int kind) {
    CommandHead head;
    return head.read(command) && head.commandId == kind;
}

/// The body of a summary, but for the place where that goes on with the software's version: two reserves stand there.
bool readRegistered(quenor::ByteReader& in, std::string_view body, DeviceSummaryInfo& device) {
    constexpr std::size_t versionAt = 376, reservesAt = 416, width = 16;
    if (!quenor::readBinary(in, device)) return false;
    std::string version, first, second;
    quenor::ByteReader(body.substr(versionAt)).readText(width, version);
    quenor::ByteReader reserves(body.substr(reservesAt));
    reserves.readText(width, first);
    reserves.readText(width, second);
    Version versions = device.getVersion();
    versions.setSoftwareVer(version.c_str());
    return device.setVersion(versions) && device.setReserve1(first.c_str()) && device.setReserve2(second.c_str());
}

bool readAccess(quenor::ByteReader& in, DeviceAccessParam& access) {
    std::string ip;
    std::uint16_t control = 0, video = 0, audio = 0, http = 0;
    return in.readText(48, ip) && in.read(control) && in.read(video) && in.read(audio) && in.read(http) &&
           access.setLocalIp(ip.c_str()) && access.setControlPort(control) && access.setVideoTransferPort(video) &&
           access.setAudioTransferPort(audio) && access.setHttpPort(http);
}

/// Where the device reaches this service.
quenor::Endpoint serverFor(const CMSRequest& request) {
    quenor::Endpoint server = request.socket.getLocalAddress().value_or(quenor::Endpoint());
    if (server == quenor::Endpoint::any(server.version, server.port)) {
        server.address = quenor::localAddressTowards(request.sender).value_or(quenor::Endpoint()).address;
    }
    server.address = server.address.substr(0, server.address.find('%'));
    return server;
}

}  // namespace

int CMSRequest::answer(int command, std::string_view body) const {
    std::string bytes = buildCommand(command, body);
    if (datagram.head) {  // as it was asked
        UdpCommandHead head;
        head.sequence = head.ack = datagram.head->sequence;
        head.channelId = datagram.head->channelId;
        bytes = CommandDatagram::write(bytes, head);
    }
    const int sent = socket.sendTo(bytes.data(), static_cast<int>(bytes.size()), sender);
    return sent == static_cast<int>(bytes.size()) ? 0 : Result::CannotSend;
}

int CMSRequest::refuse(int command, int code) const {
    return answer(ResponseCommand::commandId, ResponseCommand{command, -1, code}.write());
}

int CMSRegisterHandler::handle(const CMSRequest& request) {
    if (!isKind(request.datagram.command, registration)) return Result::OtherCommand;
    const std::string_view body = std::string_view(request.datagram.command).substr(CommandHead::length);
    quenor::ByteReader in(body);
    DeviceSummaryInfo device;
    DeviceAccessParam access;
    int result = Result::DamagedCommandBody;
    if (readRegistered(in, body, device) && readAccess(in, access)) {
        result = Result::NullPointer;  // unless there is a listener
        access.setLocalIp(request.sender.address.c_str());
        listener_.call([&](IRegisterListener& listener) { result = listener.onRegister(device, access); });
    }
    if (result != 0) {
        request.refuse(registration, result);
        return result;
    }

    const quenor::Endpoint server = serverFor(request);
    HeartbeatParam param;
    param.setHeartbeatServerIp(server.address.c_str());
    param.setHeartbeatServerPort(server.port);
    param.setHeartbeatInterval(intervalOr(10));
    param.setHeartbeatAckTimeout(ackTimeout);
    param.setHeartbeatTimeoutCount(timeoutCount);
    quenor::ByteWriter out;
    out.writeText(device.getDeviceId(), idWidth);
    quenor::writeBinary(param, out);
    out.writeText("", codeWidth + unusedWidth);  // nobody compares the code
    return request.answer(registrationAnswer, out.bytes());
}

int CMSHeartbeatHandler::handle(const CMSRequest& request) {
    if (!isKind(request.datagram.command, heartbeat)) return Result::OtherCommand;
    quenor::ByteReader in(std::string_view(request.datagram.command).substr(CommandHead::length));
    std::string id, code;
    std::int32_t type = 0;
    DeviceWorkState state;
    if (!in.readText(idWidth, id)) return Result::DamagedCommandBody;
    const bool hasState = in.read(type) && in.readBytes(codeWidth, code) && in.left() > 0;
    if (hasState && !quenor::readBinary(in, state)) return Result::DamagedCommandBody;

    InetAddr address;
    address.setIP(request.sender.address.c_str());
    address.setPORT(request.sender.port);
    address.setIPProtoVer(static_cast<int>(request.sender.version));
    DeviceInfo device;
    device.setDeviceAddr(address);
    device.setDeviceID(id.c_str());
    device.setDeviceType(type);
    int result = 0;
    listener_.call([&](IHeartbeatListener& listener) { result = listener.onHeartbeat(device, state); });
    if (result != 0) return result;

    HeartbeatParam param;
    param.setHeartbeatInterval(intervalOr(5));
    quenor::ByteWriter out;
    quenor::writeBinary(param, out);
    return request.answer(heartbeatAnswer, out.bytes());
}

}  // namespace vexcore
