#include "base/net/GroupSockets.h"

#include <algorithm>
#include <cerrno>
#include <limits>
#include <utility>

#include "base/Results.h"
#include "base/log/DebugPrinter.h"
#include "platform/Adapter.h"
#include "platform/Clock.h"
#include "platform/NetSocket.h"
#include "platform/TimeUnits.h"

namespace quenor {
namespace {

constexpr int receiveBufferSize = 1 << 20;      // all devices answer at once
constexpr std::size_t largestDatagram = 65536;  // a recorder tells of all its cameras in one
constexpr int datagramsInTurn = 256;            // then the other sockets are looked at
constexpr std::int64_t answerTime = 4 * Second;
constexpr std::size_t mostAnswerEars = 16;      // the newest ones hear it all
constexpr std::int64_t oneRound = Second / 10;  // in which many devices are asked, one by one

/// The first address of that version, or null.
const NetAddress* addressOf(const Adapter& adapter, IPVersion version) {
    const auto found = std::ranges::find(adapter.addresses, version, &NetAddress::version);
    return found == adapter.addresses.end() ? nullptr : &*found;
}

}  // namespace

Endpoint deviceGroup(IPVersion version) { return {version == IPVersion::v6 ? "ff12::1" : "234.5.6.7", 31001, version}; }

GroupSockets::GroupSockets(const std::vector<Endpoint>& groups, Ports ports)
    : ports_(std::move(ports)), buffer_(largestDatagram) {
    for (const Endpoint& address : groups) {
        Group& group = groups_.emplace_back();
        group.address = address;
        for (const std::uint16_t port : ports_.answers) group.ears.emplace_back(address.version, port);
    }
}

int GroupSockets::useAdapters(const std::vector<Adapter>& adapters) {
    int failure = Result::NoAddress;
    bool works = false;
    for (Group& group : groups_) {
        const int result = fit(group, waysTo(group, adapters));
        works = works || result == 0;
        if (result != 0 && failure != Result::CannotBind) failure = result;
    }
    return works && failure != Result::CannotBind ? 0 : failure;
}

std::vector<GroupSockets::Way> GroupSockets::waysTo(const Group& group, const std::vector<Adapter>& adapters) const {
    const IPVersion version = group.address.version;
    std::vector<Way> ways;
    for (const Adapter& adapter : adapters) {
        const NetAddress* address = addressOf(adapter, version);
        if (!address) continue;
        Way way{adapter.index, Endpoint::any(version, ports_.questions), group.address};
        if (version == IPVersion::v6) {
            way.group.address += '%' + adapter.name;
        } else {
            way.local.address = address->text();
        }
        ways.push_back(std::move(way));
    }
    return ways;
}

int GroupSockets::fit(Group& group, const std::vector<Way>& ways) {
    if (ways.empty()) close(group);
    std::erase_if(group.askers, [&](Asker& asker) {
        if (std::ranges::find(ways, asker.way) != ways.end()) return false;
        close(asker.transfer);
        return true;
    });
    int failure = Result::NoAddress;
    for (const Way& way : ways) {
        if (std::ranges::find(group.askers, way, &Asker::way) != group.askers.end()) continue;
        Asker& asker = group.askers.emplace_back(way);
        if (const int result = open(asker.transfer, way.local)) {
            DebugPrinter::print(2, "no questions from %s: %d\n", way.local.toText().c_str(), result);
            failure = result;
            group.askers.pop_back();
        }
    }
    if (group.askers.empty()) return failure;
    int result = 0;
    for (Ear& ear : group.ears) {
        const int heard = fitEar(ear, group.address, ways);
        if (result == 0) result = heard;
    }
    return result;
}

void GroupSockets::close(Group& group) {
    for (Asker& asker : group.askers) close(asker.transfer);
    for (Asker& asker : group.direct) close(asker.transfer);
    for (Ear& ear : group.ears) close(ear);
    closeAnswerEars(group, std::numeric_limits<std::int64_t>::max());
    group.askers.clear();
    group.direct.clear();
}

void GroupSockets::close(Ear& ear) {
    if (ear.next) close(*ear.next);
    ear.next = nullptr;
    ear.adapters.clear();
    close(ear.transfer);
}

// Only a socket on every address hears a group, and it hears it on those adapters alone where it has joined. Linux lets
// one join on 20.
int GroupSockets::fitEar(Ear& ear, const Endpoint& group, const std::vector<Way>& ways) {
    const auto address = NetAddress::parse(group.address, ear.port, group.version);
    if (!address) return Result::CannotJoinGroup;
    if (!ear.transfer.isOpen()) {
        if (const int result = open(ear.transfer, Endpoint::any(group.version, ear.port))) return result;
    }
    const int socket = ear.transfer.getSocket().getHandle();
    std::erase_if(ear.adapters, [&](unsigned adapter) {
        if (std::ranges::find(ways, adapter, &Way::adapter) != ways.end()) return false;
        leaveGroup(socket, *address, adapter);
        return true;
    });
    std::vector<Way> others;
    for (const Way& way : ways) {
        if (std::ranges::find(ear.adapters, way.adapter) != ear.adapters.end()) continue;
        const int result = joinGroup(socket, *address, way.adapter);
        if (result == -ENOBUFS && !ear.adapters.empty()) {
            others.push_back(way);
            continue;
        }
        if (result < 0) {
            DebugPrinter::print(2, "adapter %u can't join %s: %d\n", way.adapter, group.toText().c_str(), result);
            continue;
        }
        ear.adapters.push_back(way.adapter);
    }
    if (!others.empty()) {
        if (!ear.next) ear.next = std::make_unique<Ear>(group.version, ear.port);
        fitEar(*ear.next, group, others);
    } else if (ear.next) {
        close(*ear.next);
        ear.next = nullptr;
    }
    return ear.adapters.empty() ? Result::CannotJoinGroup : 0;
}

void GroupSockets::awaitAnswers(Group& group) {
    const std::int64_t now = Clock::steady();
    for (const std::uint16_t port : ports_.answers) {
        AnswerEar& ear = group.answerEars.emplace_back(group.address.version, now);
        if (open(ear.transfer, Endpoint::any(group.address.version, port)) != 0) group.answerEars.pop_back();
    }
}

void GroupSockets::closeAnswerEars(Group& group, std::int64_t before) {
    std::erase_if(group.answerEars, [&](AnswerEar& ear) {
        if (ear.since >= before) return false;
        close(ear.transfer);
        return true;
    });
}

int GroupSockets::open(DatagramTransfer& transfer, const Endpoint& local) {
    int result = transfer.open();
    if (result != 0) return result;
    QNSocket& socket = transfer.getSocket();
    socket.setReuseAddress(local.port != 0);
    result = transfer.bind(local);
    if (result == 0 && !select_.add(socket.getHandle())) result = Result::CannotMakeSocket;
    if (result != 0) {
        transfer.close();
    } else {
        socket.setRecvBufferSize(receiveBufferSize);
    }
    return result;
}

void GroupSockets::close(DatagramTransfer& transfer) {
    select_.remove(transfer.getSocket().getHandle());
    transfer.close();
}

int GroupSockets::send(std::string_view packet) {
    int failure = Result::NoAddress;
    bool left = false;
    for (const Group& group : groups_) {
        const int result = send(packet, Endpoint::any(group.address.version));
        left = left || result == 0;
        if (result != 0) failure = result;
    }
    return left ? 0 : failure;
}

int GroupSockets::send(std::string_view packet, const Endpoint& local) {
    const auto address = NetAddress::parse(local.address, 0, local.version);
    if (!address) return Result::NoAddress;
    const bool toAll = address->text() == Endpoint::any(local.version).address;
    const unsigned adapter = toAll ? 0 : adapterWith(*address);
    int failure = Result::NoAddress;
    bool left = false;
    for (Group& group : groups_) {
        if (group.address.version != local.version) continue;
        if (!group.askers.empty()) awaitAnswers(group);
        for (Asker& asker : group.askers) {
            if (!toAll && asker.way.adapter != adapter) continue;
            const int result = asker.transfer.sendCommand(packet, asker.way.group, 0);
            left = left || result == 0;
            if (result != 0) failure = result;
        }
    }
    return left ? 0 : failure;
}

int GroupSockets::sendTo(std::string_view packet, const Endpoint& device) {
    for (Group& group : groups_) {
        if (group.address.version != device.version) continue;
        if (group.direct.empty()) {
            Asker& asker = group.direct.emplace_back(Way{0, Endpoint::any(device.version), {}});
            if (const int result = open(asker.transfer, asker.way.local)) {
                group.direct.clear();
                return result;
            }
        }
        const bool isInRound = !group.answerEars.empty() && Clock::steady() - group.answerEars.back().since < oneRound;
        if (!isInRound) awaitAnswers(group);
        return group.direct.front().transfer.sendCommand(packet, device, 0);
    }
    return Result::SendingTookTooLong;
}

void GroupSockets::receive(int timeoutMs, const std::function<void(const Datagram&)>& take) {
    for (Group& group : groups_) {
        closeAnswerEars(group, Clock::steady() - answerTime);
        for (; group.answerEars.size() > mostAnswerEars; group.answerEars.pop_front()) {
            close(group.answerEars.front().transfer);
        }
    }
    const int count = select_.wait(timeoutMs);
    for (int i = 0; i < count; ++i) {
        SocketReadSelect::Event event;
        const int ready = select_.getEvent(i, event);
        const auto readIf = [&](DatagramTransfer& transfer, bool isToQuestion) {
            if (transfer.getSocket().getHandle() == ready) read(transfer, isToQuestion, take);
        };
        for (Group& group : groups_) {
            for (Ear& first : group.ears) {
                for (Ear* ear = &first; ear != nullptr; ear = ear->next.get()) readIf(ear->transfer, false);
            }
            for (AnswerEar& ear : group.answerEars) readIf(ear.transfer, false);
            for (Asker& asker : group.askers) readIf(asker.transfer, true);
            for (Asker& asker : group.direct) readIf(asker.transfer, true);
        }
    }
}

void GroupSockets::read(DatagramTransfer& transfer, bool isToQuestion,
                        const std::function<void(const Datagram&)>& take) {
    for (int i = 0; i < datagramsInTurn; ++i) {
        Datagram datagram{.bytes = {}, .from = {}, .isToQuestion = isToQuestion};
        const int length = transfer.getSocket().recvFrom(buffer_.data(), int(buffer_.size()), &datagram.from, 0);
        if (length < 0) return;
        datagram.bytes.assign(buffer_.data(), std::size_t(length));
        take(datagram);
    }
}

}  // namespace quenor
