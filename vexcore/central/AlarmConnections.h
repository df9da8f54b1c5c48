#pragma once

#include <atomic>
#include <cstddef>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "vexcore/central/AlarmDevice.h"

namespace vexcore {

/// The connections over which many devices report their alarms. One thread waits for all of them. Connecting takes its
/// time, so workers do that, and only with devices that are there: a quick probe of each goes before.
class AlarmConnections {
public:
    static constexpr std::size_t mostDevices = 1000;

    AlarmConnections(Reception& reception, AlarmReceiver& receiver) : service_{reception, receiver} {}

    // For any thread. A device is known by its id, one without an id by its address.

    /// Takes the place of an earlier one. 0, or Result::QueueFull when there are too many.
    int add(const DeviceInfoEx& device);
    void remove(const std::string& deviceId);
    void removeAll();
    /// For a receiver that has missed how the devices are doing.
    void tellStatesAgain();

    /// Connects to the devices and reads what they report, as the reception's reader. While that has too much of a
    /// device, its further alarms stay with it. In the end all goodbyes together take a second at most.
    void serve();

private:
    using DevicePointer = std::shared_ptr<AlarmDevice>;
    using Devices = std::vector<DevicePointer>;

    Devices getDevices();
    DevicePointer make(const DeviceInfoEx& info) { return std::make_shared<AlarmDevice>(info, service_); }
    void takeTurn();
    void startWorkers();
    void wait(const Devices& devices);

    std::mutex mutex_;  // for moments
    Devices devices_;
    std::atomic<int> busyWorkers_{0};
    std::atomic<bool> tellsAgain_{false};
    AlarmService service_;  // last, as the threads that it awaits use the others
};

}  // namespace vexcore
