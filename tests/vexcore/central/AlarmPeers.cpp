#include "tests/vexcore/central/AlarmPeers.h"

#include <array>
#include <cerrno>
#include <chrono>
#include <stdexcept>
#include <utility>

#include "dictionary/engine/BinaryForm.h"
#include "platform/NetSocket.h"
#include "platform/Poll.h"
#include "tests/vexcore/TestAccount.h"
#include "vexcore/AlarmInfo.h"
#include "vexcore/AlarmInfoEx.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/messages/AddressResponse.h"
#include "vexcore/messages/AlarmChannelRequestCommand.h"
#include "vexcore/messages/AlarmChannelResponseCommand.h"
#include "vexcore/messages/CommunicationModeResponse.h"
#include "vexcore/messages/DataChannelResponseCommand.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/ResponseCommand.h"
#include "vexcore/protocol/UdpCommandHead.h"

namespace vexcore {
namespace {

template <class Content>
std::string toXml(const Content& content) {
    return createXmlString(content) + '\0';
}

template <class Record>
std::string toBytes(const Record& record) {
    quenor::ByteWriter out;
    quenor::writeBinary(record, out);
    return out.bytes();
}

}  // namespace

AlarmPeers::AlarmPeers(int count) : peers_(std::size_t(count)) {
    for (Peer& peer : peers_) listen(peer);
    thread_.start("AlarmPeers", [this] { serve(); });
}

AlarmPeers::~AlarmPeers() {
    change([this] { isEnding_ = true; });
    thread_.join();
    for (const auto& [handle, link] : links_) quenor::closeSocket(handle);
    for (const Peer& peer : peers_) {
        if (peer.listener >= 0) quenor::closeSocket(peer.listener);
    }
}

DeviceInfoEx AlarmPeers::account(int device) const {
    return testAccount(peers_[std::size_t(device)].port, idOf(device).c_str());
}

std::vector<DeviceInfoEx> AlarmPeers::accounts() const {
    std::vector<DeviceInfoEx> all;
    for (std::size_t i = 0; i < peers_.size(); ++i) all.push_back(account(int(i)));
    return all;
}

void AlarmPeers::listen(Peer& peer) {
    peer.listener = quenor::openSocket(quenor::IPVersion::v4, true);
    quenor::setSocketOption(peer.listener, quenor::SocketOption::reuseAddress, 1);
    const auto address = quenor::NetAddress::ofIPv4(0x7F000001, peer.port);
    if (quenor::bindSocket(peer.listener, address) < 0 || quenor::listenSocket(peer.listener, 64) < 0) {
        throw std::runtime_error("no port for a simulated device");
    }
    peer.port = quenor::localSocketAddress(peer.listener)->port();
}

void AlarmPeers::change(const std::function<void()>& task) {
    const std::lock_guard guard(mutex_);
    task();
    waker_.wake();
}

void AlarmPeers::set(int device, Manner manner) {
    change([&] {
        Peer& peer = peers_[std::size_t(device)];
        peer.manner = manner;
        if (manner != Manner::absent) {
            if (peer.listener < 0) listen(peer);
            return;
        }
        quenor::shutdownSocket(peer.listener);  // while the serving thread waits for it, closing alone comes later
        quenor::closeSocket(std::exchange(peer.listener, -1));
        std::erase_if(links_, [&](const auto& entry) {
            if (entry.second.device == device) quenor::closeSocket(entry.first);
            return entry.second.device == device;
        });
    });
}

void AlarmPeers::send(int device, const std::string& bytes) {
    change([&] {
        for (auto& [handle, link] : links_) {
            if (link.device != device || !link.isAlarms) continue;
            link.out += bytes;
            return;
        }
        peers_[std::size_t(device)].early += bytes;
    });
}

bool AlarmPeers::await(int command, int count) {
    std::unique_lock lock(mutex_);
    return heard_.wait_for(lock, std::chrono::seconds(20), [&] { return counts_[command] >= count; });
}

int AlarmPeers::count(int command) {
    const std::lock_guard guard(mutex_);
    return counts_[command];
}

int AlarmPeers::countGoodbyes() {
    const std::lock_guard guard(mutex_);
    return goodbyes_;
}

void AlarmPeers::serve() {
    std::unique_lock lock(mutex_);
    while (!isEnding_) {
        std::vector<quenor::PollItem> items{{waker_.handle()}};
        for (const Peer& peer : peers_) items.push_back({peer.listener});
        for (const auto& [handle, link] : links_) {
            items.push_back({handle});
            if (!link.out.empty()) items.push_back({handle, true});
        }
        lock.unlock();
        quenor::pollItems(items, -1);
        lock.lock();
        if (items[0].ready) waker_.reset();
        for (std::size_t i = 0; i < peers_.size(); ++i) {
            quenor::NetAddress from;
            if (!items[i + 1].ready || peers_[i].listener != items[i + 1].handle) continue;
            const int handle = quenor::acceptSocket(peers_[i].listener, from);
            if (handle >= 0) links_[handle].device = int(i);
        }
        for (std::size_t i = peers_.size() + 1; i < items.size(); ++i) {
            const auto link = links_.find(items[i].handle);
            if (link == links_.end() || (!items[i].ready && !items[i].ended)) continue;
            if (items[i].toWrite) {
                flush(link->first, link->second);
            } else {
                take(link->first, link->second);
            }
        }
    }
}

void AlarmPeers::flush(int handle, Link& link) {
    const int sent = quenor::sendBytes(handle, link.out.data(), link.out.size());
    if (sent > 0) link.out.erase(0, std::size_t(sent));
}

void AlarmPeers::take(int handle, Link& link) {
    std::array<char, 1 << 16> bytes;
    const int count = quenor::receiveBytes(handle, bytes.data(), bytes.size());
    if (count == -EAGAIN) return;
    if (count <= 0) {
        links_.erase(handle);
        quenor::closeSocket(handle);
        return;
    }
    const Manner manner = peers_[std::size_t(link.device)].manner;
    if (manner == Manner::endless) {
        UdpCommandHead head;
        head.bodyLength = 64 << 20;
        link.out = head.write() + std::string(1 << 16, 'x');
        return flush(handle, link);
    }
    if (manner == Manner::silent) return;
    link.in.append(bytes.data(), std::size_t(count));
    for (UdpCommandHead head; head.read(link.in) && link.in.size() >= UdpCommandHead::length + head.bodyLength;) {
        const std::size_t size = UdpCommandHead::length + head.bodyLength;
        answer(handle, link, link.in.substr(0, size));
        link.in.erase(0, size);
    }
    flush(handle, link);
}

void AlarmPeers::answer(int handle, Link& link, const std::string& bytes) {
    UdpCommandHead question;
    CommandHead head;
    question.read(bytes);
    head.read(bytes.substr(UdpCommandHead::length));
    const std::string body = bytes.substr(UdpCommandHead::length + CommandHead::length);
    Peer& peer = peers_[std::size_t(link.device)];
    ++counts_[head.commandId];
    if (std::exchange(link.lastCommand, int(head.commandId)) == 560 && head.commandId == 3) ++goodbyes_;
    heard_.notify_all();
    const auto reply = [&](int command, const std::string& content) {
        link.out += frame(command, content, question.sequence);
    };
    if (head.commandId == 415) {
        reply(416, toXml(CommunicationModeResponse()));
    } else if (head.commandId == 12) {
        AddressResponse place;
        place.setPort(peer.port);
        reply(13, toBytes(place));
    } else if (head.commandId == 18) {
        DataChannelResponseCommand channel;
        channel.setDataChannelId(handle);
        reply(19, toXml(channel));
    } else if (head.commandId == 558) {
        AlarmChannelRequestCommand wanted;
        parseXmlString(body.substr(0, body.find('\0')), wanted);
        if (!links_.contains(wanted.getDataChannelId())) return;  // closed meanwhile
        Link& alarms = links_.at(wanted.getDataChannelId());
        alarms.isAlarms = true;  // what waits goes out before the answer
        alarms.out += std::exchange(peer.early, {});
        flush(wanted.getDataChannelId(), alarms);
        AlarmChannelResponseCommand consumer;
        consumer.setConsumerId(link.device);
        reply(559, toXml(consumer));
    } else if (head.commandId != 555 && head.commandId != 560) {
        reply(ResponseCommand::commandId, ResponseCommand{head.commandId, 0, 0}.write());
    }
}

std::string AlarmPeers::frame(int command, const std::string& body, std::uint32_t sequence) {
    const std::string whole = buildCommand(command, body);
    UdpCommandHead head;
    head.sequence = head.ack = sequence;
    head.bodyLength = std::uint32_t(whole.size());
    return head.write() + whole;
}

std::string AlarmPeers::alarm(int device, int code) {
    AlarmData data;
    data.setAlarmCode(code);
    AlarmInfo alarm;
    alarm.setDeviceId(idOf(device).c_str());
    alarm.setAlarmData(data);
    return frame(551, toBytes(alarm));
}

std::string AlarmPeers::alarms(int device, const std::vector<int>& codes) {
    std::vector<AlarmInfoEx> list;
    for (const int code : codes) {
        AlarmInfoEx& alarm = list.emplace_back();
        alarm.setDeviceId(idOf(device).c_str());
        alarm.setMinorType(code);
    }
    return frame(554, toXml(list));
}

}  // namespace vexcore
