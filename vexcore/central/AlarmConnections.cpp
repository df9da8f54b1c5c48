#include "vexcore/central/AlarmConnections.h"

#include <algorithm>
#include <chrono>
#include <string_view>
#include <thread>
#include <utility>

#include "base/thread/WithinMemory.h"
#include "platform/Clock.h"
#include "platform/Poll.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"

namespace vexcore {
namespace {

constexpr int mostWorkers = 32;

bool isSame(const DeviceInfoEx& a, const DeviceInfoEx& b) {
    const std::string_view id = a.getDeviceID();
    return id == b.getDeviceID() && (!id.empty() || a.getDeviceAddr() == b.getDeviceAddr());
}

}  // namespace

int AlarmConnections::add(const DeviceInfoEx& info) {
    Devices former;
    {
        const std::lock_guard guard(mutex_);
        const auto known = std::ranges::find_if(
            devices_, [&](const DevicePointer& device) { return isSame(device->getInfo(), info); });
        if (known == devices_.end()) {
            if (devices_.size() >= mostDevices) return Result::QueueFull;
            devices_.push_back(make(info));
        } else if ((*known)->getInfo() == info) {
            return 0;
        } else {
            former.push_back(std::exchange(*known, make(info)));
        }
    }
    service_.reception.getWaker().wake();
    AlarmDevice::end(former);
    return 0;
}

void AlarmConnections::remove(const std::string& deviceId) {
    Devices former;
    {
        const std::lock_guard guard(mutex_);
        const auto rest = std::ranges::stable_partition(
            devices_, [&](const DevicePointer& device) { return device->getInfo().getDeviceID() != deviceId; });
        former.assign(rest.begin(), rest.end());
        devices_.erase(rest.begin(), rest.end());
    }
    AlarmDevice::end(former);
}

void AlarmConnections::removeAll() {
    Devices former;
    {
        const std::lock_guard guard(mutex_);
        former.swap(devices_);
    }
    AlarmDevice::end(former);
}

void AlarmConnections::tellStatesAgain() {
    tellsAgain_ = true;
    service_.reception.getWaker().wake();
}

AlarmConnections::Devices AlarmConnections::getDevices() {
    const std::lock_guard guard(mutex_);
    return devices_;
}

void AlarmConnections::serve() {
    while (!service_.reception.isEnding()) {
        const int result = quenor::withinMemory("a turn of all devices", [this] { takeTurn(); });
        if (result != 0) std::this_thread::sleep_for(std::chrono::milliseconds(100));  // until there is some again
    }
    service_.reachable.clear();
    Devices former;
    {
        const std::lock_guard guard(mutex_);
        former = devices_;
        for (DevicePointer& device : devices_) device = make(device->getInfo());
    }
    AlarmDevice::end(former);
    service_.errands.join();
}

void AlarmConnections::takeTurn() {
    const Devices devices = getDevices();
    if (tellsAgain_.exchange(false)) {
        for (const DevicePointer& device : devices) device->tellStateAgain();
    }
    for (const DevicePointer& device : devices) {
        quenor::withinMemory("a device's alarms", [&] { device->advance(); });
    }
    startWorkers();
    wait(devices);
}

void AlarmConnections::startWorkers() {
    while (!service_.reachable.empty() && busyWorkers_ < mostWorkers) {
        const DevicePointer device = std::move(service_.reachable.front());
        service_.reachable.pop_front();
        ++busyWorkers_;
        const auto finish = [this, device](int result) {
            --busyWorkers_;
            device->finish(result);
        };
        const auto connect = [=] { finish(quenor::withinMemory("a connection", [&] { return device->connect(); })); };
        const auto start = [&] { return service_.errands.start("AlarmConnect", connect) ? 0 : Result::NoThread; };
        if (const int result = quenor::withinMemory("a connection", start)) finish(result);
    }
}

/// Until there is something to do for one of them.
void AlarmConnections::wait(const Devices& devices) {
    std::vector<quenor::PollItem> items{{service_.reception.getWaker().handle()}};
    Devices waiting{nullptr};
    std::int64_t end = quenor::Clock::steady() + 60 * quenor::Second;
    for (const DevicePointer& device : devices) {
        const AlarmDevice::Need need = device->getNeed();
        end = std::min(end, need.time);
        if (!need.socket) continue;
        items.push_back(*need.socket);
        waiting.push_back(device);
    }
    const std::int64_t left = std::max<std::int64_t>(end - quenor::Clock::steady(), 0);
    quenor::pollItems(items, static_cast<int>((left + 999) / 1000));
    if (items.front().ready) service_.reception.getWaker().reset();
    for (std::size_t i = 1; i < items.size(); ++i) {
        if (items[i].ready || items[i].ended) waiting[i]->call();
    }
}

}  // namespace vexcore
