#include "vexcore/live/DataChannel.h"

#include <algorithm>
#include <utility>

#include "base/thread/WithinMemory.h"
#include "vexcore/Results.h"
#include "vexcore/live/TransferProtocol.h"
#include "vexcore/messages/AddressRequest.h"
#include "vexcore/messages/AddressResponse.h"
#include "vexcore/messages/DataChannelRequestCommand.h"
#include "vexcore/messages/DataChannelResponseCommand.h"
#include "vexcore/protocol/CommandBody.h"
#include "vexcore/protocol/ResponseCommand.h"
#include "vexcore/session/FrameReceiver.h"
#include "vexcore/session/Refusals.h"
#include "vexcore/session/SecuritySessionManager.h"

namespace vexcore {

DataChannel::DataChannel(const DeviceInfoEx& device, int timeoutMs) : device_(device), timeoutMs_(timeoutMs) {}

void DataChannel::nameSource(AVDescription& frame, int cameraId) const {
    vexcore::nameSource(frame, device_, cameraId);
}

int DataChannel::open(Kind kind, Wish wish, const std::function<int()>& begin) {
    isBrief_ = kind == Kind::alarms;
    SecuritySessionManager& logins = *SecuritySessionManager::getInstance();
    if (const int refusal = logins.acquire(device_, isClosed_, session_, wish)) return refusal;
    const int result = quenor::withinMemory("a channel", [&] {
        const int failure = kind == Kind::none ? 0 : connect(kind);
        if (failure != 0) return failure;
        return media_ ? connections_.use(*media_, begin) : begin();
    });
    if (media_) media_->setBrief(false);
    login_ = session_->getLogin();
    {
        const std::lock_guard guard(mutex_);
        isOpen_ = result == 0 && !isClosed_;
        if (isOpen_) return 0;
    }
    DataChannel* self = this;
    giveBack({&self, 1});
    return result == 0 ? Result::NotOpen : result;
}

void DataChannel::close(std::span<DataChannel*> channels) {
    for (DataChannel* channel : channels) {
        channel->isClosed_ = true;
        channel->connections_.close();
    }
    SecuritySessionManager::getInstance()->wake();
    const auto others = std::ranges::partition(channels, [](DataChannel* channel) {
        const std::lock_guard guard(channel->mutex_);
        return std::exchange(channel->isOpen_, false);  // an open under way cleans up behind itself
    });
    giveBack({channels.begin(), others.begin()});
}

/// Only several at once take memory, since destructors close one.
void DataChannel::giveBack(std::span<DataChannel*> channels) {
    SecuritySessionManager::Goodbye one;
    std::vector<SecuritySessionManager::Goodbye> several(channels.size() > 1 ? channels.size() : 0);
    std::span goodbyes = several.empty() ? std::span(&one, channels.size()) : std::span(several);
    for (std::size_t i = 0; i < channels.size(); ++i) {
        DataChannel& channel = *channels[i];
        goodbyes[i].session = channel.session_;
        const bool endsApart = !channel.lastCommand_.empty() && channel.lastWay_ == LastCommand::apart;
        if (endsApart) {
            goodbyes[i].lastCommand = std::move(channel.lastCommand_);
            goodbyes[i].login = channel.login_;
        } else if (channel.media_) {
            channel.media_->close(channel.lastCommand_);
        }
    }
    SecuritySessionManager::getInstance()->release(goodbyes);
    for (const DataChannel* channel : channels) {  // later than that, or the devices wouldn't know what is meant
        if (channel->media_) channel->media_->close();
    }
}

bool DataChannel::isForgotten(bool asks) {
    const bool isLost = session_->getState() == SecuritySession::State::gone || session_->getLogin() != login_;
    if (asks && !isLost) SecuritySessionManager::getInstance()->ask(*session_);
    return isLost;
}

void DataChannel::setLastCommand(const std::string& command, LastCommand way) {
    lastCommand_ = command;
    lastWay_ = way;
}

int DataChannel::findDataPort(DeviceInfoEx& device) {
    AddressRequest where;
    where.setKind(static_cast<int>(TransferProtocol::tcp));
    AddressResponse address;
    if (const int result = ask(12, where, 13, address)) return result;
    InetAddr place = device_.getDeviceAddr();  // the answer's own address may be one of the device's inner network
    place.setPORT(address.getPort());
    device = device_;
    device.setDeviceAddr(place);
    return 0;
}

int DataChannel::connect(Kind kind) {
    DeviceInfoEx device;
    if (const int result = findDataPort(device)) return result;
    media_ = std::make_unique<DeviceConnection>(device, session_);
    media_->setBrief(isBrief_);
    return connections_.use(*media_, [&] {
        const int opened = media_->open();
        media_->neverReconnect();
        if (opened != 0 || kind == Kind::commands) return opened;
        DataChannelRequestCommand request;
        request.setChannelType(kind == Kind::video ? 1 : 0);
        DataChannelResponseCommand answer;
        const int result = here().ask(18, request, 19, answer);
        id_ = answer.getDataChannelId();
        if (result == 0 && kind == Kind::sound) media_->leaveTls();
        return result;
    });
}

Exchange DataChannel::exchangeOver(DeviceConnection& connection) const {
    ConfigureParam device;
    device.deviceId = device_.getDeviceID();
    device.deviceType = device_.getDeviceType();
    return {connection, timeoutMs_, device};
}

int DataChannel::talkTo(const DeviceInfoEx& device, const std::function<int(DeviceConnection&)>& task) {
    DeviceConnection connection(device, session_);
    connection.setBrief(isBrief_);
    return connections_.use(connection, [&] {
        if (const int result = connection.open()) return result;
        {
            const std::lock_guard guard(mutex_);
            localIp_ = connection.getLocalIp();
        }
        return task(connection);
    });
}

std::string DataChannel::getLocalIp() const {
    const std::lock_guard guard(mutex_);
    return localIp_;
}

int DataChannel::talk(const std::function<int(Exchange&)>& task) {
    return talkTo(device_, [&](DeviceConnection& connection) {
        Exchange device = exchangeOver(connection);
        return task(device);
    });
}

/// While the connection lasts that carries them. A device may refuse only because that has ended just now.
int DataChannel::talkOfMedia(const std::function<int(Exchange&)>& task) {
    const int result = talkTo(device_, [&](DeviceConnection& connection) {
        if (media_) connection.speakOf(*media_);
        Exchange device = exchangeOver(connection);
        return task(device);
    });
    const bool isRefusal = refusalOf(result) != Refusal::none;
    return isRefusal && media_ && media_->hasEnded() ? Result::ConnectionLost : result;
}

int DataChannel::talkAtDataPort(const std::function<int(DeviceConnection&, Exchange&)>& task) {
    DeviceInfoEx place;
    if (const int result = findDataPort(place)) return result;
    return talkTo(place, [&](DeviceConnection& connection) {
        Exchange device = exchangeOver(connection);
        return task(connection, device);
    });
}

int DataChannel::tell(const std::string& command) {
    return talkTo(device_, [&](DeviceConnection& connection) { return connection.tell(command); });
}

std::string DataChannel::writeRecord(int command, ConstRecordRef content) const {
    std::string body;
    writeBody(content, commandRow(command), body);
    return writeBytes(command, body);
}

std::string DataChannel::writeAcknowledgement(int answerCommand) const {
    return writeBytes(ResponseCommand::commandId, ResponseCommand{.command = answerCommand}.write());
}

}  // namespace vexcore
