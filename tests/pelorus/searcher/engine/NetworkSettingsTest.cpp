/*
 * Checks how NetworkSettings reads and changes the network settings of simulated devices, either
 * through the group or over a session with one device. A test calls search() first to fill
 * devices_, from which accessTo() builds the request. read() and change() turn the callback into a
 * return value by waiting for it. The outcome tells the result, a hint for the user and the way
 * that was taken, and the devices' log shows what was really written.
 */
#include "pelorus/searcher/engine/NetworkSettings.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <future>
#include <map>
#include <string>
#include <thread>

#include "base/Settings.h"
#include "pelorus/searcher/engine/DeviceDiscoveryService.h"
#include "tests/Await.h"
#include "tests/pelorus/searcher/engine/DeviceNetwork.h"
#include "tests/pelorus/searcher/engine/FoundDevices.h"

using namespace std::chrono_literals;
using std::chrono::steady_clock;

namespace pelorus {
namespace {

using Outcome = NetworkSettings::Outcome;

class NetworkSettingsTest : public testing::Test {
protected:
    /// Searches until that many devices have answered.
    void search(std::size_t count) {
        FoundDevices found;
        DeviceDiscoveryService service;
        service.setDeviceDiscoveryListener(&found);
        service.setAdapterNames({"cam0", "cam1"});
        // One report for each device, so that repeated answers don't use up the count.
        service.setDeviceFilterFlag(true);
        ASSERT_EQ(service.start(), 0);
        devices_.clear();
        for (const FoundDeviceInfo& device : found.take(count)) devices_[device.getDeviceId()] = device;
        ASSERT_EQ(devices_.size(), count);
    }

    NetworkSettings::Access accessTo(const std::string& id) {
        const FoundDeviceInfo& device = devices_[id];
        const auto hasItsAddress = [&](const auto& other) { return other.second.getIp() == device.getIp(); };
        return {
            .device = {device}, .account = account_, .isAlone = std::ranges::count_if(devices_, hasItsAddress) == 1};
    }

    // The callback has to come exactly once. Without it this would wait for ever, and a second
    // call would reach a promise that no longer exists.
    Outcome read(const std::string& id) {
        std::promise<Outcome> outcome;
        settings_.read(accessTo(id), [&](const Outcome& done) { outcome.set_value(done); });
        return outcome.get_future().get();
    }

    Outcome change(const std::string& id, const std::string& address) {
        std::promise<Outcome> outcome;
        settings_.change(accessTo(id), wanted(address), [&](const Outcome& done) { outcome.set_value(done); });
        return outcome.get_future().get();
    }

    // Network 1 with protocol version 1 is the entry to be changed; a device that doesn't list
    // such an entry can't be changed.
    static HostNetwork wanted(const std::string& address) {
        return HostNetwork().setNetId(1).setIPProtoVer(1).setLocalIp(address).setLocalSubnetMask("255.255.255.0");
    }

    // Call it right after starting an operation that will hang in the given step. cancel() has to
    // leave the object idle on return, and the time it takes is added up for the test to judge.
    void cancelDuring(NetworkSettings::Step step) {
        await("step " + std::to_string(static_cast<int>(step)), [&] { return settings_.getStep() == step; });
        std::this_thread::sleep_for(100ms);  // until it waits for an answer
        const auto start = steady_clock::now();
        settings_.cancel();
        cancelling_ += steady_clock::now() - start;
        EXPECT_EQ(settings_.getStep(), NetworkSettings::Step::idle);
    }

    User account_ = User().setUserName("admin").setPassword("secret");
    std::map<std::string, FoundDeviceInfo> devices_;
    NetworkSettings settings_;
    steady_clock::duration cancelling_{};
};

/// How often a device has been told to change its settings, by the log of the devices behind cam0.
int countWrites(const std::string& id, const std::string& via) {
    std::ifstream log("/run/log0");
    // Has to follow the log's spelling and order of fields exactly, as lines are compared by their
    // beginning. The quote after the id keeps REC-1 from matching a REC-10.
    const std::string wanted = "{\"device\": \"" + id + "\", \"via\": \"" + via + "\", \"command\": 32506";
    int count = 0;
    for (std::string line; std::getline(log, line);) count += line.starts_with(wanted);
    return count;
}

}  // namespace

TEST_F(NetworkSettingsTest, ThroughTheGroupTheChosenDeviceChangesWhereverItIs) {
    // The three NEW devices share one address, so only the id in the request can single out NEW-2.
    // FOREIGN has an address of neither network, and FAR is slow to confirm.
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "NEW-1", "ip": "10.1.0.130"}, {"id": "NEW-2", "ip": "10.1.0.130"}, {"id": "NEW-3", "ip": "10.1.0.130"}]
END
        devices 1 <<END
            [{"id": "FAR", "ip": "10.1.1.130", "unicast": true, "script": ["32506 delay=1200"]},
             {"id": "FOREIGN", "ip": "192.168.88.5"}]
END)")) {
        return;
    }
    FoundDevices found;
    DeviceDiscoveryService other;  // its answers come to the same port
    other.setDeviceDiscoveryListener(&found);
    other.setAdapterNames({"cam0", "cam1"});
    other.setSearchInterval(1);
    ASSERT_EQ(other.start(), 0);

    search(5);
    const std::map<std::string, std::string> changes{
        {"NEW-2", "10.1.0.132"}, {"FAR", "10.1.1.140"}, {"FOREIGN", "10.1.1.150"}};
    for (const auto& [id, address] : changes) {
        const Outcome outcome = change(id, address);
        EXPECT_EQ(outcome.result, 0) << id;
        EXPECT_EQ(outcome.hint, "");
        // The outcome already carries the new address, so a caller can go on with the device
        // without another search.
        EXPECT_EQ(outcome.device.found.getIp(), address);
        EXPECT_FALSE(outcome.overSession);
    }
    search(5);
    for (const auto& [id, address] : changes) EXPECT_EQ(devices_[id].getIp(), address);
    // The request to NEW-2 went to the group, so its twins must have left it alone.
    EXPECT_EQ(devices_["NEW-1"].getIp(), "10.1.0.130");
    EXPECT_EQ(devices_["NEW-3"].getIp(), "10.1.0.130");
}

TEST_F(NetworkSettingsTest, OverASessionNoOtherDeviceWithTheAddressIsWrittenTo) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "REC-1", "ip": "10.1.0.130", "type": 5}, {"id": "REC-2", "ip": "10.1.0.130", "type": 5}]
END)")) {
        return;
    }
    search(2);
    // At the shared address it is REC-1 that takes the connection, so REC-2 can't be reached there
    // for now.
    EXPECT_EQ(read("REC-1").result, 0);
    EXPECT_EQ(read("REC-2").hint, "msg_AnotherDevice");
    const Outcome refused = change("REC-2", "10.1.0.142");
    EXPECT_NE(refused.result, 0);
    EXPECT_EQ(refused.hint, "msg_AnotherDevice");
    // The identity is checked before anything is written, not after.
    EXPECT_EQ(countWrites("REC-1", "tcp"), 0);

    for (const auto& [id, address] : {std::pair("REC-1", "10.1.0.141"), std::pair("REC-2", "10.1.0.142")}) {
        const Outcome outcome = change(id, address);
        EXPECT_EQ(outcome.result, 0) << id;
        EXPECT_TRUE(outcome.overSession);
        EXPECT_EQ(outcome.device.found.getIp(), address);
        EXPECT_EQ(countWrites(id, "tcp"), 1);
        // Devices of this type must not be sent the change through the group as well.
        EXPECT_EQ(countWrites(id, "group"), 0);
    }
    search(2);
    EXPECT_EQ(devices_["REC-1"].getIp(), "10.1.0.141");
    EXPECT_EQ(devices_["REC-2"].getIp(), "10.1.0.142");
}

TEST_F(NetworkSettingsTest, ADeviceThatDoesNotSayWhoItIsHasToBeTheOnlyOneAtItsAddress) {
    // MUTE and TWIN-1 both fail to give their ids, but MUTE has its address to itself. Mixed
    // shares one and gives its id in capitals.
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "MUTE", "ip": "10.1.0.130", "type": 5, "script": ["30521 result=-505", "30541 result=-505"]},
             {"id": "TWIN-1", "ip": "10.1.0.140", "type": 5, "script": ["30541 number=10000 result=-506"]},
             {"id": "TWIN-2", "ip": "10.1.0.140", "type": 5},
             {"id": "Mixed", "ip": "10.1.0.150", "type": 5, "script": ["30541 <DeviceSummaryInfo DeviceId='MIXED'/>"]},
             {"id": "OTHER", "ip": "10.1.0.150", "type": 5}]
END)")) {
        return;
    }
    search(5);
    // MUTE is accepted because it is alone at its address, Mixed because ids are compared without
    // regard to case: "MIXED" counts as "Mixed" although OTHER is at the same address.
    for (const auto& [id, address] : {std::pair("MUTE", "10.1.0.131"), std::pair("Mixed", "10.1.0.151")}) {
        EXPECT_EQ(read(id).result, 0) << id;
        EXPECT_EQ(change(id, address).result, 0) << id;
        EXPECT_EQ(countWrites(id, "tcp"), 1);
    }
    EXPECT_EQ(read("TWIN-1").hint, "msg_AnotherDevice");
    EXPECT_EQ(change("TWIN-1", "10.1.0.141").hint, "msg_AnotherDevice");
    EXPECT_EQ(countWrites("TWIN-1", "tcp"), 0);
}

TEST_F(NetworkSettingsTest, ARefusalOfAnotherDeviceDoesNotHideTheSuccess) {
    // EAGER refuses at once, RIGHT confirms 700 ms later. Ending the wait at the first answer
    // would report EAGER's -502 for a change that succeeded.
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "EAGER", "ip": "10.1.0.130", "script": ["32506 result=-502"]},
             {"id": "RIGHT", "ip": "10.1.0.140", "script": ["32506 delay=700 result=0 <DeviceId Id=''/>"]}]
END)")) {
        return;
    }
    search(2);
    const Outcome outcome = change("RIGHT", "10.1.0.141");
    EXPECT_EQ(outcome.result, 0) << outcome.hint;
    EXPECT_FALSE(outcome.overSession) << "an empty id is nobody else's";
}

TEST_F(NetworkSettingsTest, OnlyTheDevicesOwnWordIsAFailure) {
    // The devices differ in what they say to the request to change: nothing at all, a refusal with
    // their id, one without, or an answer under another number.
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "QUIET", "ip": "10.1.0.130", "script": ["32506 silent"]},
             {"id": "NEIGHBOUR", "ip": "10.1.0.130", "password": "another", "script": ["32506 silent"]},
             {"id": "NAMED", "ip": "192.168.88.5", "script": ["32506 result=-512 <DeviceId Id='NAMED'/>"]},
             {"id": "UNNAMED", "ip": "192.168.88.6", "script": ["32506 result=-512"]},
             {"id": "LATER", "ip": "10.1.0.160",
              "script": ["32506 number=32505 result=-512 <DeviceId Id='LATER'/>"]},
             {"id": "", "ip": "10.1.0.140"}]
END)")) {
        return;
    }
    search(6);
    // QUIET shares its address with a device that has another password, so a rejected login there
    // proves nothing about QUIET's own.
    const Outcome quiet = change("QUIET", "10.1.0.131");
    EXPECT_EQ(quiet.hint, "msg_NotConfirmed");
    EXPECT_FALSE(quiet.wrongLogin) << "that is its neighbour's word";
    // The refusal carries the id of the device that was asked, so its code is passed on.
    const Outcome named = change("NAMED", "10.1.0.132");
    EXPECT_EQ(named.hint, "msg_Refused");
    EXPECT_EQ(named.result, -512);
    // The same -512 without an id could be anybody's in the group, so it is left open whether the
    // change took place.
    EXPECT_EQ(change("UNNAMED", "10.1.0.133").hint, "msg_NotConfirmed");
    EXPECT_EQ(change("LATER", "10.1.0.161").hint, "msg_NotConfirmed") << "over the session that is no answer";

    const Outcome nameless = change("", "10.1.0.141");
    EXPECT_EQ(nameless.result, 0) << nameless.hint;
    EXPECT_TRUE(nameless.overSession) << "in the group nobody would know who is meant";
}

TEST_F(NetworkSettingsTest, ADeviceOfAnotherNetworkCanBeChangedThoughNotRead) {
    // The computer has no address in 192.168.88, so FOREIGN and REC answer the search but can't be
    // connected to.
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "FOREIGN", "ip": "192.168.88.5"}, {"id": "REC", "ip": "192.168.88.6", "type": 5},
             {"id": "GONE", "ip": "10.1.0.77"}]
END)")) {
        return;
    }
    search(3);
    // Reading needs a connection, whereas the change further down reaches FOREIGN through the
    // group. The hint can therefore tell the user that changing is still possible.
    EXPECT_EQ(read("FOREIGN").hint, "msg_ReadOtherNetwork");
    EXPECT_EQ(read("REC").hint, "msg_ReadFail") << "it changes over a session only";
    EXPECT_EQ(change("REC", "10.1.0.150").hint, "msg_NoAnswer");
    EXPECT_EQ(read("GONE").hint, "msg_ReadFail") << "it should be here";
    // The address is still free, because REC's change to it has failed above.
    EXPECT_EQ(change("FOREIGN", "10.1.0.150").result, 0);
}

TEST_F(NetworkSettingsTest, AFailureSaysWhatItIs) {
    // LOCKED and HIDDEN have a password other than the account's. HIDDEN also shares its address
    // with OTHER, which does accept the login, and ROUTED returns an empty list of networks.
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "LOCKED", "ip": "10.1.0.130", "password": "another"},
             {"id": "OTHER", "ip": "10.1.0.150"}, {"id": "HIDDEN", "ip": "10.1.0.150", "password": "another"},
             {"id": "ROUTED", "ip": "10.1.0.160", "type": 5, "script": ["32504 <HostNetworkList/>"]}]
END)")) {
        return;
    }
    search(4);
    EXPECT_EQ(read("LOCKED").hint, "msg_ReadWrongLogin");
    EXPECT_EQ(change("LOCKED", "10.1.0.131").hint, "msg_WrongLogin");
    EXPECT_EQ(change("HIDDEN", "10.1.0.151").hint, "msg_NotConfirmed") << "OTHER answers at its address";

    // The login succeeds, but at OTHER; what is read there must not pass for HIDDEN's settings.
    EXPECT_EQ(read("HIDDEN").hint, "msg_ReadAnotherDevice");
    EXPECT_EQ(read("ROUTED").hint, "msg_ReadFail");
    EXPECT_EQ(change("ROUTED", "10.1.0.161").hint, "msg_NoSuchCard") << "nobody has refused anything";

    // The text is no address, and the device itself says so with -8. The outcome then holds the
    // device as it was found, not as it was wanted.
    const Outcome refused = change("OTHER", "no address");
    EXPECT_EQ(refused.result, -8);
    EXPECT_EQ(refused.hint, "msg_Refused");
    EXPECT_FALSE(refused.wrongLogin);
    EXPECT_EQ(refused.device.found, devices_["OTHER"]);

    // Earlier calls may have written to OTHER already, so the check at the end compares with this
    // number instead of zero.
    const int written = countWrites("OTHER", "group");
    // This id is not among the found devices, so the request is built from an empty entry and has
    // to fail with some hint.
    EXPECT_NE(change("nobody", "10.1.0.151").hint, "");
    // The key belongs to the whole process, so the old one is kept and put back below. An unusable
    // key must be noticed before anything is sent.
    const std::string key = std::exchange(quenor::Settings::instance().passwordFieldKey, "too short");
    EXPECT_EQ(read("OTHER").hint, "msg_KeyLength");
    EXPECT_EQ(change("OTHER", "10.1.0.151").hint, "msg_KeyLength");
    // With an empty account a login to LOCKED would fail too, yet the key is what has to be named.
    account_ = User();
    EXPECT_EQ(read("LOCKED").hint, "msg_KeyLength") << "no login is right without one";
    quenor::Settings::instance().passwordFieldKey = key;
    EXPECT_EQ(countWrites("OTHER", "group"), written);
}

TEST_F(NetworkSettingsTest, ReadsTheSettingsOfTheAddressAndEndsAtOnceWhenCancelled) {
    // SLOW delays its answers by 600 ms and has a second network with 10.7.7.7. SILENT ignores
    // both the login and the change, which leaves operations hanging for cancel() to end.
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "SLOW", "ip": "10.1.0.130", "mask": "255.255.0.0", "gateway": "10.1.0.9", "dns": "10.1.0.8",
              "script": ["* delay=600"], "networks": [{"NetId": 2, "LocalIp": "10.7.7.7", "IPProtoVer": 1}]},
             {"id": "SILENT", "ip": "10.1.0.140", "script": ["11001 silent", "32506 silent"]},
             {"id": "GONE", "ip": "10.1.0.77"}]
END)")) {
        return;
    }
    search(3);
    const Outcome outcome = read("SLOW");
    ASSERT_EQ(outcome.result, 0) << outcome.hint;
    ASSERT_TRUE(outcome.device.network);
    // Of SLOW's two networks, the one with the address at which the device was found has to be
    // returned.
    EXPECT_EQ(outcome.device.network->getLocalIp(), "10.1.0.130");
    EXPECT_EQ(outcome.device.network->getLocalSubnetMask(), "255.255.0.0");
    EXPECT_EQ(outcome.device.network->getGateway(), "10.1.0.9");
    EXPECT_EQ(outcome.device.network->getPrimaryDNSIp(), "10.1.0.8");

    // A cancelled operation must not report any more, neither during cancel() nor later.
    const auto unexpected = [](const Outcome& done) { ADD_FAILURE() << "reported " << done.result; };
    for (const char* id : {"SILENT", "GONE"}) {  // while it logs in and while it connects
        // The next operation starts right after the last was cancelled, so cancel() has to leave
        // settings_ ready for use.
        settings_.read(accessTo(id), unexpected);
        cancelDuring(NetworkSettings::Step::loggingIn);
    }
    settings_.change(accessTo("SILENT"), wanted("10.1.0.141"), unexpected);
    cancelDuring(NetworkSettings::Step::askingGroup);
    // Waiting out three operations of three seconds would add up to 9 seconds, well above this
    // limit even on a slow computer.
    EXPECT_LT(cancelling_, 6s) << "each of the three would take three seconds or more";
}

}  // namespace pelorus
