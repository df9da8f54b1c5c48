/*
 * Exercises DeviceDiscoveryService, which keeps asking for devices through the named adapters and
 * passes the answers to a listener. The tests with a network build it by script, set the listener,
 * adapters and interval, start the service and then take reports from a FoundDevices. That object
 * is declared before the service, so it is still there while the service is being destroyed. The
 * last test needs no network and checks when start() refuses.
 */
#include "pelorus/searcher/engine/DeviceDiscoveryService.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <fstream>

#include "pelorus/searcher/engine/CMSDeviceModifyer.h"
#include "platform/Process.h"
#include "tests/pelorus/searcher/engine/DeviceNetwork.h"
#include "tests/pelorus/searcher/engine/FoundDevices.h"

using testing::Each;
using testing::ElementsAre;
using testing::Property;
using testing::UnorderedElementsAre;

namespace pelorus {
namespace {

// Compares the id and the address alone; differences in other fields don't matter to these tests.
auto device(const std::string& id, const std::string& ip) {
    return AllOf(Property(&FoundDeviceInfo::getDeviceId, id), Property(&FoundDeviceInfo::getIp, ip));
}

// GROUP and SAME share an address, so they can be told apart by id only. FOREIGN's address belongs
// to neither of the two networks.
const std::string bothNetworks = R"(
devices 0 <<END
[{"id": "GROUP", "ip": "10.1.0.130"}, {"id": "SAME", "ip": "10.1.0.130"}, {"id": "SLOW", "ip": "10.1.0.140",
  "script": ["* delay=1200"]}]
END
devices 1 <<END
[{"id": "UNICAST", "ip": "10.1.1.130", "unicast": true}, {"id": "FOREIGN", "ip": "192.168.88.5"}]
END
)";

}  // namespace

TEST(DeviceDiscoveryServiceTest, FindsDevicesBehindEveryAdapterHoweverTheyAnswer) {
    if (!isInDeviceNetwork(bothNetworks)) return;
    FoundDevices found;
    DeviceDiscoveryService service;
    service.setDeviceDiscoveryListener(&found);
    // Adapters that don't exist or can't be used are skipped as long as a usable one remains; the
    // last test shows that "missing" and "lo" alone are refused.
    service.setAdapterNames({"missing", "cam0", "lo", "cam1"});
    service.setDeviceFilterFlag(true);
    service.setSearchInterval(1);
    ASSERT_EQ(service.start(), 0);
    EXPECT_EQ(service.start(), -11);
    EXPECT_THAT(found.take(5), UnorderedElementsAre(device("GROUP", "10.1.0.130"), device("SAME", "10.1.0.130"),
                                                    device("SLOW", "10.1.0.140"), device("UNICAST", "10.1.1.130"),
                                                    device("FOREIGN", "192.168.88.5")));
    // With the filter on, a device that answers again unchanged is not reported again.
    EXPECT_TRUE(found.take(1, std::chrono::seconds(2)).empty()) << "nothing has changed";
    service.stop();

    // The same object can be started again after stop(), here with another filter setting. Five
    // devices can make 10 reports only if some are reported repeatedly.
    service.setDeviceFilterFlag(false);
    ASSERT_EQ(service.start(), 0);
    EXPECT_GE(found.take(10).size(), 10u) << "every answer counts";
}

TEST(DeviceDiscoveryServiceTest, GoesOnFromTheComputersNewAddress) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "CAM", "ip": "10.1.0.130", "unicast": true}]
END)")) {
        return;
    }
    FoundDevices found;
    DeviceDiscoveryService service;
    service.setDeviceDiscoveryListener(&found);
    service.setAdapterNames({"cam0"});
    service.setSearchInterval(1);
    ASSERT_EQ(service.start(), 0);
    EXPECT_FALSE(found.take(1).empty());
    // Takes the computer's address away while the service runs. The filter was not switched on, so
    // reports keep coming as long as questions get out; the loop below waits for two seconds
    // without any.
    ASSERT_EQ(quenor::runProgram("ip", {"address", "flush", "dev", "cam0"}), 0);
    while (!found.take(1, std::chrono::seconds(2)).empty()) continue;
    // Since the old reports have run dry, the next one must have come by way of the new address,
    // without a restart of the service.
    ASSERT_EQ(quenor::runProgram("ip", {"address", "add", "10.1.0.7/24", "dev", "cam0"}), 0);
    EXPECT_FALSE(found.take(1).empty());
}

TEST(DeviceDiscoveryServiceTest, EachQuestionHasTheSequenceNumberZero) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "CAM", "ip": "10.1.0.130"}]
END)")) {
        return;
    }
    FoundDevices found;
    DeviceDiscoveryService service;
    service.setDeviceDiscoveryListener(&found);
    service.setAdapterNames({"cam0"});
    service.setSearchInterval(1);
    ASSERT_EQ(service.start(), 0);
    // Two reports from the one device make sure that more than the first question is in the log.
    EXPECT_GE(found.take(2).size(), 2U);
    std::ifstream log("/run/log0");
    int questions = 0;
    for (std::string line; std::getline(log, line); ++questions) {
        // The log is expected to hold nothing but discovery questions: a line with any other
        // command fails here too.
        EXPECT_NE(line.find("\"command\": 30539, \"session\": 0, \"sequence\": 0,"), std::string::npos) << line;
    }
    // A missing or empty log would pass the loop unchecked, so the number of lines is verified as
    // well.
    EXPECT_GE(questions, 2);
}

TEST(DeviceDiscoveryServiceTest, JunkOnThePortChangesNothing) {
    // Random datagrams from 1 to 9000 bytes keep arriving during the search. The block size given
    // to socat keeps the largest in one piece, as its default of 8192 would split it.
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "CAM", "ip": "10.1.0.130"}]
END
        stranger 0 sh -c 'while sleep 0.01; do
            for size in 1 24 5000 9000; do
                head -c $size /dev/urandom | socat -b 9000 -u - UDP4-SENDTO:10.1.0.1:31002
            done
        done' &)")) {
        return;
    }
    FoundDevices found;
    DeviceDiscoveryService service;
    service.setDeviceDiscoveryListener(&found);
    service.setAdapterNames({"cam0"});
    service.setSearchInterval(1);
    ASSERT_EQ(service.start(), 0);
    for (int search = 0; search < 3; ++search) {
        const auto all = found.take(1);
        // Needed besides the next check, because Each also holds for an empty list.
        EXPECT_FALSE(all.empty());
        EXPECT_THAT(all, Each(device("CAM", "10.1.0.130")));
    }
}

TEST(DeviceDiscoveryServiceTest, TheGroupOfIPv6HasItsDevicesToo) {
    // The option nodad skips duplicate address detection, which would leave the new addresses
    // unusable for a moment.
    if (!isInDeviceNetwork(R"(
        ip address add fd00::1/64 dev cam0 nodad
        ip -n cams0 address add fd00::2/64 dev eth0 nodad
        devices 0 <<END
            [{"id": "CAM", "ip": "10.1.0.130"}]
END)")) {
        return;
    }
    FoundDevices found;
    DeviceDiscoveryService service;
    service.setDeviceDiscoveryListener(&found);
    service.setAdapterNames({"cam0"});
    service.setDeviceFilterFlag(true);
    service.setGroupAddress(InetAddr().setIP("ff12::1").setPORT(31001).setIPProtoVer(2));
    service.setSearchInterval(1);
    ASSERT_EQ(service.start(), 0);
    // The question goes to an IPv6 group, yet the device is reported with the IPv4 address that it
    // states.
    EXPECT_THAT(found.take(1), ElementsAre(device("CAM", "10.1.0.130")));

    const auto wanted = HostNetwork().setNetId(1).setIPProtoVer(1).setLocalIp("10.1.0.140");
    const auto account = User().setUserName("admin").setPassword("secret");
    EXPECT_EQ(CMSDeviceModifyer().setHostNetwork(quenor::IPVersion::v6, wanted, account, DeviceId().setId("CAM")), 0);
    EXPECT_THAT(found.take(1), ElementsAre(device("CAM", "10.1.0.140")));
}

TEST(DeviceDiscoveryServiceTest, StartsOnlyWithSomethingToDo) {
    FoundDevices found;
    DeviceDiscoveryService service;
    service.setAdapterNames({"missing", "lo"});
    // The missing listener is noticed before the adapters, which are unusable as well. With a
    // listener, unusable adapters give -214, but an empty list gives -661 again.
    EXPECT_EQ(service.start(), -661);
    service.setDeviceDiscoveryListener(&found);
    EXPECT_EQ(service.start(), -214);
    service.setAdapterNames({});
    EXPECT_EQ(service.start(), -661);
    // Stopping must also work when no start has succeeded.
    service.stop();
}

}  // namespace pelorus
