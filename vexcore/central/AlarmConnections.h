#pragma once

#include <atomic>
#include <cstddef>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/thread/Errands.h"
#include "vexcore/AlarmInfo.h"
#include "vexcore/AlarmInfoEx.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/central/Reception.h"

namespace vexcore {

/// Takes what devices report, on the reading thread: it must not wait.
class AlarmReceiver {
public:
    /// Whom it comes from, as the source of the reception's calls.
    using Device = Deliveries::Source;

    virtual ~AlarmReceiver() = default;
    virtual void takeAlarm(Device from, const AlarmInfo& alarm) = 0;
    virtual void takeAlarm(Device from, const AlarmInfoEx& alarm) = 0;
    /// 0 once a device is connected, else why it isn't; only changes are told.
    virtual void takeState(Device from, const DeviceInfoEx& device, int code) = 0;
};

/// The connections over which many devices report their alarms. One thread waits for all of them. Connecting takes its
/// time, so workers do that, and only with devices that are there: a quick probe of each goes before.
class AlarmConnections {
public:
    static constexpr std::size_t mostDevices = 1000;

    AlarmConnections(Reception& reception, AlarmReceiver& receiver);
    ~AlarmConnections();

    // For any thread. A device is known by its id, one without an id by its address.

    /// Takes the place of an earlier one. 0, or -13 when there are too many.
    int add(const DeviceInfoEx& device);
    void remove(const std::string& deviceId);
    void removeAll();
    /// For a receiver that has missed how the devices are doing.
    void tellStatesAgain();

    /// Connects to the devices and reads what they report, as the reception's reader. While that has too much of a
    /// device, its further alarms stay with it. In the end all goodbyes together take a second at most.
    void serve();

private:
    struct Device;
    using DevicePointer = std::shared_ptr<Device>;
    using Devices = std::vector<DevicePointer>;

    static void end(const Devices& devices);
    Devices getDevices();
    void advance(const DevicePointer& device);
    void probe(const DevicePointer& device);
    void connect(const DevicePointer& device);
    void startWorkers();
    int open(Device& device);
    void read(const DevicePointer& device);
    int readNext(Device& device);
    void readLong(const DevicePointer& device);
    int receiveLong(Device& device);
    int take(Device& device, int result);
    void lose(const DevicePointer& device, int result);
    void handOver(Device& device);
    void settle(Device& device, int result);
    void tell(Device& device);
    void wait(const Devices& devices);

    Reception& reception_;
    AlarmReceiver& receiver_;

    std::mutex mutex_;  // for moments
    Devices devices_;

    std::deque<DevicePointer> reachable_;  // the serving thread's
    std::atomic<int> busyWorkers_{0};
    std::atomic<bool> tellsAgain_{false};
    std::mutex understanding_;  // one long list after the other: each takes much memory
    quenor::Errands errands_;
};

}  // namespace vexcore
