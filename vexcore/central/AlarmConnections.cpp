#include "vexcore/central/AlarmConnections.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <optional>
#include <string_view>
#include <utility>

#include "base/log/DebugPrinter.h"
#include "base/net/AccessAddress.h"
#include "base/thread/WithinMemory.h"
#include "platform/Clock.h"
#include "platform/Poll.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/central/AlarmChannel.h"
#include "vexcore/central/ConnectProbe.h"
#include "vexcore/live/Opened.h"
#include "vexcore/protocol/Timeouts.h"
#include "vexcore/session/Reconnector.h"

namespace vexcore {
namespace {

constexpr std::int64_t probeTime = 3 * quenor::Second;
constexpr std::int64_t beforeAnotherTry = 5 * quenor::Second;
constexpr int mostWorkers = 32;
constexpr std::int64_t turnTime = 10'000;  // for one device, before the others have their turn

constexpr int underWay = 1;

bool isSame(const DeviceInfoEx& a, const DeviceInfoEx& b) {
    const std::string_view id = a.getDeviceID();
    return id == b.getDeviceID() && (!id.empty() || a.getDeviceAddr() == b.getDeviceAddr());
}

}  // namespace

struct AlarmConnections::Device {
    explicit Device(const DeviceInfoEx& device) : info(device) {}

    const DeviceInfoEx info;
    Reconnector reconnector;
    Opened<AlarmChannel> connection;    // any thread may close it
    std::atomic<int> result{underWay};  // of the worker that connects, or reads a long command

    // What was read last. Until there is a result it belongs to that worker.
    AlarmInfo alarm;
    std::vector<AlarmInfoEx> list;
    int kind = 0;

    // The rest belongs to the serving thread.

    enum class Step { rests, isProbed, connects, reports, reportsMuch } step = Step::rests;
    std::int64_t due = 0;  // the end of the rest or of the probe
    std::optional<ConnectProbe> probe;
    std::shared_ptr<AlarmChannel> channel;
    bool isReady = false;
    bool hasMore = false;             // some of what has come may still wait behind the socket
    std::deque<AlarmInfoEx> waiting;  // of a list that was longer than there was room
    std::optional<int> state, told;
};

AlarmConnections::AlarmConnections(Reception& reception, AlarmReceiver& receiver)
    : reception_(reception), receiver_(receiver) {}
AlarmConnections::~AlarmConnections() = default;

int AlarmConnections::add(const DeviceInfoEx& info) {
    Devices former;
    {
        const std::lock_guard guard(mutex_);
        const auto known =
            std::ranges::find_if(devices_, [&](const DevicePointer& device) { return isSame(device->info, info); });
        if (known == devices_.end()) {
            if (devices_.size() >= mostDevices) return Result::QueueFull;
            devices_.push_back(std::make_shared<Device>(info));
        } else if ((*known)->info == info) {
            return 0;
        } else {
            former.push_back(std::exchange(*known, std::make_shared<Device>(info)));
        }
    }
    reception_.getWaker().wake();
    end(former);
    return 0;
}

void AlarmConnections::remove(const std::string& deviceId) {
    Devices former;
    {
        const std::lock_guard guard(mutex_);
        const auto rest = std::ranges::stable_partition(
            devices_, [&](const DevicePointer& device) { return device->info.getDeviceID() != deviceId; });
        former.assign(rest.begin(), rest.end());
        devices_.erase(rest.begin(), rest.end());
    }
    end(former);
}

void AlarmConnections::removeAll() {
    Devices former;
    {
        const std::lock_guard guard(mutex_);
        former.swap(devices_);
    }
    end(former);
}

void AlarmConnections::tellStatesAgain() {
    tellsAgain_ = true;
    reception_.getWaker().wake();
}

void AlarmConnections::end(const Devices& devices) {
    std::vector<std::shared_ptr<AlarmChannel>> open;
    for (const DevicePointer& device : devices) {
        device->reconnector.end();  // first, so that the channel's goodbye is the last one
        if (auto channel = device->connection.get()) {
            open.push_back(std::move(channel));
        } else {
            device->connection.allow(false);
        }
    }
    AlarmChannel::close(open);
    for (const DevicePointer& device : devices) device->connection.allow(false);
}

AlarmConnections::Devices AlarmConnections::getDevices() {
    const std::lock_guard guard(mutex_);
    return devices_;
}

void AlarmConnections::serve() {
    while (!reception_.isEnding()) {
        const Devices devices = getDevices();
        if (tellsAgain_.exchange(false)) {
            for (const DevicePointer& device : devices) device->told.reset();
        }
        for (const DevicePointer& device : devices) {
            quenor::withinMemory("a device's alarms", [&] { advance(device); });
        }
        startWorkers();
        wait(devices);
    }
    reachable_.clear();
    Devices former;
    {
        const std::lock_guard guard(mutex_);
        former = devices_;
        for (DevicePointer& device : devices_) device = std::make_shared<Device>(device->info);
    }
    end(former);
    errands_.join();
}

void AlarmConnections::advance(const DevicePointer& device) {
    handOver(*device);
    tell(*device);
    switch (device->step) {
        case Device::Step::rests:
            if (quenor::Clock::steady() >= device->due) probe(device);
            break;
        case Device::Step::isProbed:
            if (device->isReady && device->probe->isAccepted()) {
                connect(device);
            } else if (device->isReady || quenor::Clock::steady() >= device->due) {
                settle(*device, Result::CannotConnect);
            }
            break;
        case Device::Step::connects:
            if (device->result != underWay) settle(*device, device->result);
            break;
        case Device::Step::reports:
            if (device->isReady || device->hasMore) read(device);
            break;
        case Device::Step::reportsMuch:
            if (device->result == underWay) break;
            device->step = Device::Step::reports;
            device->hasMore = true;
            if (const int result = take(*device, device->result)) lose(device, result);
            break;
    }
}

void AlarmConnections::probe(const DevicePointer& device) {
    const auto address = quenor::toEndpoint(quenor::accessAddressOf(device->info, 0));
    if (address.address.empty()) return connect(device);  // a host's name: looking it up takes time
    device->probe.emplace(address);
    if (device->probe->getHandle() < 0) return settle(*device, device->probe->getHandle());
    device->step = Device::Step::isProbed;
    device->due = quenor::Clock::steady() + probeTime;
}

void AlarmConnections::connect(const DevicePointer& device) {
    reachable_.push_back(device);  // first, for want of memory it may fail
    device->probe.reset();
    device->step = Device::Step::connects;
    device->result = underWay;
}

void AlarmConnections::startWorkers() {
    while (!reachable_.empty() && busyWorkers_ < mostWorkers) {
        const DevicePointer device = std::move(reachable_.front());
        reachable_.pop_front();
        ++busyWorkers_;
        const auto finish = [this, device](int result) {
            --busyWorkers_;
            device->result = result;
            reception_.getWaker().wake();
        };
        if (!errands_.start("AlarmConnect",
                            [=, this] { finish(quenor::withinMemory("a connection", [&] { return open(*device); })); }))
            finish(Result::NoThread);
    }
}

int AlarmConnections::open(Device& device) {
    device.connection.close();  // what may be left of the one before
    const InetAddr address = quenor::accessAddressOf(device.info, quenor::lookUpMs, &reception_.getEnd());
    if (std::string_view(address.getIP()).empty()) return Result::CannotConnect;
    return device.reconnector.connect(device.info, [&] {
        return device.connection.open([&] { return std::make_shared<AlarmChannel>(device.info); },
                                      [](AlarmChannel& channel) { return channel.open(); });
    });
}

void AlarmConnections::read(const DevicePointer& device) {
    AlarmSessionLink& link = device->channel->getLink();
    const auto hasRoom = [&] { return device->waiting.empty() && !reception_.isFull(device.get()); };
    const std::int64_t end = quenor::Clock::steady() + turnTime;
    int result = link.sendRest();
    while (result == 0 && !link.hasRest() && hasRoom() && quenor::Clock::steady() < end) {
        result = quenor::withinMemory("an alarm", [&] { return readNext(*device); });
    }
    device->hasMore = result == 0;
    if (result == Result::NothingReceived && link.hasLongPart()) return readLong(device);
    if (result != 0 && result != Result::NothingReceived) lose(device, result);
}

void AlarmConnections::lose(const DevicePointer& device, int result) {
    errands_.start("AlarmGoodbye", [device] { device->connection.close(); });
    settle(*device, result);
}

/// On a thread of its own, since the rest may take long to come, and then to be understood.
void AlarmConnections::readLong(const DevicePointer& device) {
    device->step = Device::Step::reportsMuch;
    device->result = underWay;
    const auto receive = [this, device] {
        device->result = quenor::withinMemory("a long list of alarms", [&] { return receiveLong(*device); });
        reception_.getWaker().wake();
    };
    if (!errands_.start("AlarmList", receive)) lose(device, Result::NoThread);
}

int AlarmConnections::receiveLong(Device& device) {
    std::string command;
    const int result = device.channel->getLink().hear(command, Timeouts::answer);
    if (result != 0) return result == Result::NothingReceived ? Result::ConnectionLost : result;
    const std::lock_guard guard(understanding_);
    if (reception_.isEnding()) return Result::NotOpen;
    return AlarmSessionLink::read(command, device.alarm, device.list, device.kind);
}

/// One command.
int AlarmConnections::readNext(Device& device) {
    return take(device, device.channel->getLink().receive(device.alarm, device.list, device.kind, 0));
}

/// What was read, or couldn't be.
int AlarmConnections::take(Device& device, int result) {
    if (AlarmSessionLink::isCommandError(result)) {
        quenor::DebugPrinter::print(3, "%s sent what is no alarm: %d\n", device.info.getDeviceID(), result);
        return 0;
    }
    if (result != 0) return result;
    if (device.kind == AlarmSessionLink::oneAlarm) {
        receiver_.takeAlarm(&device, device.alarm);
        return device.channel->getLink().sendSessionNotice(0);
    }
    device.waiting.assign(std::move_iterator(device.list.begin()), std::move_iterator(device.list.end()));
    device.list = {};
    handOver(device);
    return 0;
}

void AlarmConnections::handOver(Device& device) {
    for (; !device.waiting.empty() && !reception_.isFull(&device); device.waiting.pop_front()) {
        receiver_.takeAlarm(&device, device.waiting.front());
    }
}

/// After an attempt to connect, or the loss of a connection.
void AlarmConnections::settle(Device& device, int result) {
    device.probe.reset();
    device.channel = result == 0 ? device.connection.get() : nullptr;
    device.hasMore = device.channel != nullptr;
    device.step = device.channel ? Device::Step::reports : Device::Step::rests;
    device.due = quenor::Clock::steady() + device.reconnector.pauseAfter(result, beforeAnotherTry);
    const bool isClosedHere = result == Result::NotOpen || (result == 0 && !device.channel);
    if (!isClosedHere) device.state = result;
    tell(device);
}

void AlarmConnections::tell(Device& device) {
    if (device.state == device.told || !device.waiting.empty() || reception_.isFull(&device)) return;
    device.told = device.state;
    receiver_.takeState(&device, device.info, *device.state);
}

/// Until there is something to do for one of them.
void AlarmConnections::wait(const Devices& devices) {
    std::vector<quenor::PollItem> items{{reception_.getWaker().handle()}};
    std::vector<Device*> waiting{nullptr};
    std::int64_t end = std::numeric_limits<std::int64_t>::max();
    for (const DevicePointer& device : devices) {
        device->isReady = false;
        if (device->step == Device::Step::rests || device->step == Device::Step::isProbed) {
            end = std::min(end, device->due);
        }
        if (device->step == Device::Step::isProbed) {
            items.push_back({device->probe->getHandle(), true});
            waiting.push_back(device.get());
        } else if (device->step == Device::Step::reports && !reception_.isFull(device.get())) {
            const bool isSending = device->channel->getLink().hasRest();
            if (device->hasMore && !isSending) end = 0;
            items.push_back({device->channel->getHandle(), isSending});
            waiting.push_back(device.get());
        }
    }
    const std::int64_t left = std::max<std::int64_t>(end - quenor::Clock::steady(), 0);
    constexpr std::int64_t longest = 60 * quenor::Second;
    quenor::pollItems(items, static_cast<int>((std::min(left, longest) + 999) / 1000));
    if (items.front().ready) reception_.getWaker().reset();
    for (std::size_t i = 1; i < items.size(); ++i) waiting[i]->isReady = items[i].ready || items[i].ended;
}

}  // namespace vexcore
