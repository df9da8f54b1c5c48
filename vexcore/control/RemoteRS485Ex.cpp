#include "vexcore/RemoteRS485Ex.h"

#include <algorithm>
#include <mutex>
#include <span>
#include <string>
#include <utility>

#include "platform/Poll.h"
#include "vexcore/Results.h"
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

/// An answer that comes late belongs to the next read, which may have less room.
struct PortChannel : DataChannel {
    using DataChannel::DataChannel;
    std::size_t longest = 0;  ///< that the device was asked for
    std::string left;         ///< of what it said
};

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

/// What the port had, at most `longest` bytes. They follow the command, or stand in it behind the text.
int take(DeviceConnection& connection, std::string_view body, std::size_t longest, int limitMs, std::string& bytes) {
    const std::size_t end = body.find('\0');
    RS485DataCommand told;
    if (!parseXmlString(std::string(body.substr(0, end)), told) || told.getType() != delivering)
        return Result::DamagedCommandBody;
    const int length = told.getDataLen();
    if (length < 0 || static_cast<std::size_t>(length) > longest) return connection.giveUp(Result::DamagedCommandBody);
    bytes.resize(static_cast<std::size_t>(length));
    const std::string_view inside = end == std::string_view::npos ? std::string_view() : body.substr(end + 1);
    const std::size_t count = inside.copy(bytes.data(), bytes.size());
    const int result = connection.receiveAll(std::span(bytes).subspan(count), limitMs);
    return result == 0 ? 0 : connection.giveUp(result);
}

/// The next answer to a question for what the port has, be it an earlier one's.
int hear(DeviceConnection& connection, std::size_t longest, std::string& bytes) {
    quenor::PollDeadline deadline(Timeouts::answer);
    std::string answer;
    do {
        if (const int result = connection.hear(answer, deadline.left())) return result;
        CommandHead head;
        ResponseCommand response;
        const std::string_view body = std::string_view(answer).substr(std::min(answer.size(), CommandHead::length));
        const bool isRead = head.read(answer) && head.commandId == dataCommand;
        if (isRead) return take(connection, body, longest, deadline.left(), bytes);
        if (response.read(answer) == 0 && response.resultOf(dataCommand) != 0) return response.resultOf(dataCommand);
    } while (deadline.allowsAnother());
    return Result::NothingReceived;
}

}  // namespace

struct RemoteRS485Ex::State {
    DeviceInfoEx device;
    RS485Device port;
    Opened<PortChannel> channel;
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
    const auto make = [this] { return std::make_shared<PortChannel>(state_->device); };
    return state_->channel.open(make, [this](DataChannel& channel) { return openPort(channel, state_->port); });
}
void RemoteRS485Ex::close() { state_->channel.close(); }

int RemoteRS485Ex::write(const char* data, int length) {
    if (data == nullptr || length <= 0) return Result::InvalidParameter;
    const std::lock_guard turn(state_->turn);
    const auto channel = state_->channel.get();
    if (!channel) return Result::NotOpen;
    const std::string command = channel->writeBytes(dataCommand, dataBody(writing, length));
    return channel->media()->tell(command, {data, static_cast<std::size_t>(length)});
}

int RemoteRS485Ex::read(char* buffer, int length) {
    if (buffer == nullptr || length <= 0) return Result::InvalidParameter;
    const std::lock_guard turn(state_->turn);
    const auto channel = state_->channel.get();
    if (!channel) return Result::NotOpen;
    std::string& left = channel->left;
    if (left.empty()) {
        DeviceConnection& connection = *channel->media();
        const std::string question = channel->writeBytes(dataCommand, dataBody(asking, length));
        if (const int result = connection.tell(question)) return result;
        channel->longest = std::max(channel->longest, static_cast<std::size_t>(length));
        std::string bytes;
        if (const int result = hear(connection, channel->longest, bytes)) return result;
        left = std::move(bytes);
    }
    const std::size_t count = left.copy(buffer, static_cast<std::size_t>(length));
    left.erase(0, count);
    return static_cast<int>(count);
}

}  // namespace vexcore
