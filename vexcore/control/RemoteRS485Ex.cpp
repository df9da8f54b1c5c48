#include "vexcore/RemoteRS485Ex.h"

#include <mutex>
#include <span>

#include "platform/Poll.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/live/DataChannel.h"
#include "vexcore/live/Opened.h"
#include "vexcore/messages/RS485ChannelCloseCommand.h"
#include "vexcore/messages/RS485ChannelRequestCommand.h"
#include "vexcore/messages/RS485ChannelResponseCommand.h"
#include "vexcore/messages/RS485DataCommand.h"
#include "vexcore/protocol/ResponseCommand.h"
#include "vexcore/protocol/Timeouts.h"

namespace vexcore {
namespace {

constexpr int dataCommand = 618;
enum DataType { writing = 1, asking = 3, delivering = 4 };

std::string dataBody(DataType type, int length) {
    RS485DataCommand command;
    command.setType(type);
    command.setDataLen(length);
    return createXmlString(command) + '\0';
}

int openPort(DataChannel& channel, const RS485Device& port) {
    return channel.open(DataChannel::Kind::serialPort, [&] {
        RS485ChannelRequestCommand request;
        request.setRS485Device(port);
        RS485ChannelCloseCommand close;
        close.setComId(port.getComId());
        RS485ChannelResponseCommand answer;
        return channel.request({615, 616, 617}, request, answer, close);
    });
}

/// What the port had. The bytes follow the command, or stand in it behind the text.
int take(DeviceConnection& connection, std::string_view body, std::span<char> room, int limitMs) {
    const std::size_t end = body.find('\0');
    RS485DataCommand told;
    if (!parseXmlString(std::string(body.substr(0, end)), told) || told.getType() != delivering) return -404;
    const int length = told.getDataLen();
    if (length < 0 || static_cast<std::size_t>(length) > room.size()) return connection.giveUp(-404);
    room = room.first(static_cast<std::size_t>(length));
    const std::string_view inside = end == std::string_view::npos ? std::string_view() : body.substr(end + 1);
    const std::size_t count = inside.copy(room.data(), room.size());
    const int result = connection.receiveAll(room.subspan(count), limitMs);
    return result == 0 ? length : connection.giveUp(result);
}

}  // namespace

struct RemoteRS485Ex::State {
    DeviceInfoEx device;
    RS485Device port;
    Opened<DataChannel> channel;
    std::mutex turn;  // of those who use the port; close() needs none
};

RemoteRS485Ex::RemoteRS485Ex() : state_(std::make_unique<State>()) {}
RemoteRS485Ex::RemoteRS485Ex(const DeviceInfoEx& device, const RS485Device& port) : RemoteRS485Ex() {
    state_->device = device;
    state_->port = port;
}
RemoteRS485Ex::~RemoteRS485Ex() { close(); }

void RemoteRS485Ex::setDeviceInfo(const DeviceInfoEx& device) { state_->device = device; }
void RemoteRS485Ex::setRS485Device(const RS485Device& port) { state_->port = port; }

int RemoteRS485Ex::open() {
    const auto make = [this] { return std::make_shared<DataChannel>(state_->device); };
    return state_->channel.open(make, [this](DataChannel& channel) { return openPort(channel, state_->port); });
}
void RemoteRS485Ex::close() { state_->channel.close(); }

int RemoteRS485Ex::write(const char* data, int length) {
    if (data == nullptr || length <= 0) return -8;
    const std::lock_guard turn(state_->turn);
    const auto channel = state_->channel.get();
    if (!channel) return -503;
    const std::string command = channel->writeBytes(dataCommand, dataBody(writing, length));
    return channel->media()->tell(command, {data, static_cast<std::size_t>(length)});
}

int RemoteRS485Ex::read(char* buffer, int length) {
    if (buffer == nullptr || length <= 0) return -8;
    const std::lock_guard turn(state_->turn);
    const auto channel = state_->channel.get();
    if (!channel) return -503;
    DeviceConnection& connection = *channel->media();
    if (const int result = connection.tell(channel->writeBytes(dataCommand, dataBody(asking, length)))) return result;
    const quenor::PollDeadline deadline(Timeouts::answer);
    for (std::string answer;;) {
        if (const int result = connection.hear(answer, deadline.left())) return connection.giveUp(result);
        CommandHead head;
        ResponseCommand response;
        const std::string_view body = std::string_view(answer).substr(std::min(answer.size(), CommandHead::length));
        const bool isRead = head.read(answer) && head.commandId == dataCommand;
        if (isRead) return take(connection, body, {buffer, static_cast<std::size_t>(length)}, deadline.left());
        if (response.read(answer) == 0 && response.resultOf(dataCommand) != 0) return response.resultOf(dataCommand);
        if (deadline.left() == 0) return connection.giveUp(-213);  // other answers may come faster than they are read
    }
}

}  // namespace vexcore
