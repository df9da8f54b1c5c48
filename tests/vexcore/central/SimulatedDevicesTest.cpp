/*
 * Runs an alarm centre or a service against many simulated devices at once and checks that nothing
 * is lost, repeated or put out of order. OlderDevice starts the devices and takes orders through
 * tell(); the centre or service calls the Hearer, which notes what comes under one mutex and wakes
 * the waiting test. Each test waits until the expected counts are reached and then looks closer.
 * The Hearer is declared before the centre or service that calls it, so it is destroyed after it.
 */
#include <gmock/gmock.h>

#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>

#include "base/net/DatagramTransfer.h"
#include "tests/Await.h"
#include "tests/OwnNamespace.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/DeviceCertificate.h"
#include "vexcore/AlarmInfo.h"
#include "vexcore/AlarmInfoEx.h"
#include "vexcore/CMSAlarmCenter2.h"
#include "vexcore/CMSService.h"
#include "vexcore/DeviceAccessParam.h"
#include "vexcore/DeviceInfo.h"
#include "vexcore/DeviceSummaryInfo.h"
#include "vexcore/DeviceWorkState.h"

namespace vexcore {
namespace {

// Counts from 1 and pads to four digits: device 0 is SIM-0001 and device 199 is SIM-0200. It holds
// up to device 9998, as a fifth digit would make the length of the padding wrap around.
std::string idOf(int device) {
    const std::string digits = std::to_string(device + 1);
    return "SIM-" + std::string(4 - digits.size(), '0') + digits;
}

/// What comes from devices that number their alarms from 1 on.
class Hearer : public IAlarmCenterListener,
               public IAlarmCenter2MessageListener,
               public IRegisterListener,
               public IHeartbeatListener {
public:
    int onAlarm(const AlarmInfo& alarm) override {
        return take(alarm.getDeviceId(), alarm.getAlarmData().getAlarmCode());
    }
    int onAlarmEx(const AlarmInfoEx& alarm) override {
        // Alarms of this kind carry their number as text in the description. Both kinds go through
        // take(), so they share one count for each device.
        return take(alarm.getDeviceId(), std::stoi(alarm.getDescription()));
    }
    int onMessage(const char*, const char* deviceId, int code) override {
        // Code 0 means connected and any other code disconnected. Being told the same thing twice
        // changes nothing, as the devices are kept in a set.
        return change([&] { code == 0 ? connected_.insert(deviceId).second : connected_.erase(deviceId) > 0; });
    }
    int onRegister(const DeviceSummaryInfo& device, const DeviceAccessParam& access) override {
        EXPECT_STREQ(device.getVersion().getSoftwareVer(), "1.0.7");
        EXPECT_STREQ(device.getReserve1(), "reserve 1");
        EXPECT_STREQ(device.getReserve2(), "reserve 2");
        return change([&] { registered_[device.getDeviceId()] = access.getLocalIp(); });
    }
    int onHeartbeat(const DeviceInfo& device, const DeviceWorkState&) override {
        return change([&] {
            // A heartbeat counts only if it comes from the address under which the device
            // registered, so a device that has not registered first is not taken as alive.
            if (registered_[device.getDeviceID()] == device.getDeviceAddr().getIP())
                alive_.insert(device.getDeviceID());
        });
    }

    /// Whether each of them raised that many and all came, once and in order.
    bool awaitAlarms(int devices, int each) {
        // Waits for at least the total, so that surplus alarms end the wait too; the exact
        // comparison at the end then finds them.
        const bool came = await([=, this] { return count_ >= devices * each; });
        const std::lock_guard guard(mutex_);
        for (int i = 0; i < devices; ++i) EXPECT_EQ(last_[idOf(i)], each) << idOf(i);
        return came && count_ == devices * each;
    }
    bool awaitConnected(std::size_t devices) {
        return await([=, this] { return connected_.size() == devices; });
    }
    bool awaitAlive(std::size_t devices) {
        return await([=, this] { return alive_.size() == devices; });
    }

private:
    int take(const std::string& device, int number) {
        return change([&] {
            int& last = last_[device];
            // A gap, a repeat or a wrong order spoils the count for good: after 1, 2, 4 it is
            // -1000000, and no later number can be the next one. A new device starts at 0, so its
            // first alarm must be number 1.
            last = number == last + 1 ? number : -1'000'000;
            ++count_;
        });
    }
    int change(const std::function<void()>& task) {
        const std::lock_guard guard(mutex_);
        // Runs with the mutex held, so a task must not lock it again.
        task();
        changed_.notify_all();
        return 0;
    }
    bool await(const std::function<bool()>& condition) {
        std::unique_lock lock(mutex_);
        // The condition is checked under the mutex. After 60 seconds without success the result is
        // false, so a test fails instead of hanging.
        return changed_.wait_for(lock, std::chrono::seconds(60), condition);
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    std::map<std::string, int> last_;
    std::map<std::string, std::string> registered_;
    std::set<std::string> connected_, alive_;
    int count_ = 0;
};

DeviceInfoEx accountOf(const OlderDevice& devices, int number) {
    return testAccount(devices.port(number), idOf(number).c_str());
}

void listenTo(CMSAlarmCenter2& centre, Hearer& hearer) {
    // Both listeners are set before open(), so that no early alarm or message goes unheard.
    centre.setAlarmListener(&hearer);
    centre.setMessageListener(&hearer);
    ASSERT_EQ(centre.open(), 0);
}

/// TLS holds bytes that never make the socket readable again.
TEST(SimulatedDevices, LoseNoAlarmOfABurst) {
    constexpr int count = 50;
    const DeviceCertificate certificate;
    for (const bool isSecured : {false, true}) {
        std::vector<std::string> options{"--count", std::to_string(count)};
        if (isSecured) options.insert(options.end(), {"--tls", certificate.path()});
        const OlderDevice devices(options);
        Hearer hearer;
        CMSAlarmCenter2 centre;
        for (int i = 0; i < count; ++i) centre.addDevice(accountOf(devices, i));
        // Raised before the centre opens, so these must wait in the devices. With the 70 and 30
        // raised later they make the 200 expected of each device.
        devices.tell("alarms 100");
        listenTo(centre, hearer);
        ASSERT_TRUE(hearer.awaitConnected(count));
        devices.tell("alarms 70 list");
        devices.tell("alarms 30");
        EXPECT_TRUE(hearer.awaitAlarms(count, 200));
        centre.close();
        // That is 100 + 30: the 70 raised as a list are not in this number.
        const std::string all = "\"acknowledged\": 130";
        // Device 49 is the last of the fifty. What the centre sent before it closed may still be
        // on its way, hence the repeated look.
        await("the device to read all", [&] { return devices.tell("look @49 alarms").find(all) != std::string::npos; });
        for (int i = 0; i < count; ++i) {
            EXPECT_EQ(devices.tell("look @" + std::to_string(i) + " faults"), "{\"look\": []}");
        }
    }
}

TEST(SimulatedDevices, AreHeardAgainWhenTheyReturn) {
    constexpr int count = 200;
    if (!quenor::isInNamespace("for n in 0 1; do\n"
                               "  ip link add lan$n type veth peer name far$n\n"
                               "  ip link set lan$n up; ip link set far$n up\n"
                               "  for host in $(seq 10 109); do ip addr add 10.7.$n.$host/24 dev lan$n; done\n"
                               "done")) {
        return;
    }
    // The devices share one port and differ by address, 100 of them on each of two adapters.
    const OlderDevice devices({"--count", std::to_string(count), "--ip", "10.7.0.10,10.7.1.10", "--port", "30001"});
    Hearer hearer;
    CMSAlarmCenter2 centre;
    for (int i = 0; i < count; ++i) {
        InetAddr address;
        // Even devices go to the first network and odd ones to the second: device 0 gets host 10
        // there, and device 199 gets host 10 + 99 = 109, the last one the script sets up.
        address.setIP(("10.7." + std::to_string(i % 2) + '.' + std::to_string(10 + i / 2)).c_str());
        address.setPORT(30001);
        DeviceInfoEx device = accountOf(devices, i);
        device.setDeviceAddr(address);
        centre.addDevice(device);
    }
    listenTo(centre, hearer);
    ASSERT_TRUE(hearer.awaitConnected(count));
    devices.tell("alarms 20");
    EXPECT_TRUE(hearer.awaitAlarms(count, 20));
    // Both ends of the range count, so 60 devices go and 140 stay connected.
    devices.tell("vanish @20-79");
    EXPECT_TRUE(hearer.awaitConnected(count - 60));
    devices.tell("alarms 10");  // those that are away keep theirs
    devices.tell("return @20-79");
    EXPECT_TRUE(hearer.awaitConnected(count));
    // The 20 from before and the 10 raised during the absence. The devices that were away must
    // deliver theirs after their return, still in order.
    EXPECT_TRUE(hearer.awaitAlarms(count, 30));
}

TEST(SimulatedDevices, RegisterAndReport) {
    constexpr int count = 20;
    quenor::DatagramTransfer free(quenor::IPVersion::v4);
    ASSERT_EQ(free.open() | free.bind(quenor::Endpoint::any(quenor::IPVersion::v4)), 0);
    InetAddr address;
    address.setIP("0.0.0.0");
    address.setPORT(free.getSocket().getLocalAddress()->port);
    // Frees the port that was found, so that the service can open on it.
    free.close();
    Hearer hearer;
    CMSService service;
    service.setListenAddr(address);
    // One second between heartbeats, so that each device soon sends one after it has registered.
    service.setHeartbeatInterval(1);
    service.setRegisterListener(&hearer);
    service.setHeartbeatListener(&hearer);
    ASSERT_EQ(service.open(), 0);
    // Started only once the service is open, as the devices are told at their start where to
    // register.
    const OlderDevice devices(
        {"--count", std::to_string(count), "--center", "127.0.0.1:" + std::to_string(address.getPORT())});
    EXPECT_TRUE(hearer.awaitAlive(count));
    for (int i = 0; i < count; ++i) {
        EXPECT_EQ(devices.tell("look @" + std::to_string(i) + " faults"), "{\"look\": []}");
    }
}

}  // namespace
}  // namespace vexcore
