/*
 * Runs CMSDeviceSearcherEx against simulated devices and checks whom it reports, how many
 * addresses it counts and how soon it stops. A test's body goes on only where isInDeviceNetwork is
 * true, that is, inside the namespace. From there it adds addresses, starts the search and reads
 * the reports from found_. That listener is declared before the searcher, so it is destroyed after
 * it and outlasts its reports.
 */
#include "pelorus/searcher/engine/CMSDeviceSearcherEx.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <fstream>
#include <set>
#include <string>
#include <thread>

#include "tests/Await.h"
#include "tests/pelorus/searcher/engine/DeviceNetwork.h"
#include "tests/pelorus/searcher/engine/FoundDevices.h"

using namespace std::chrono_literals;
using std::chrono::steady_clock;
using testing::FieldsAre;
using testing::UnorderedElementsAre;

namespace pelorus {
namespace {

class CMSDeviceSearcherExTest : public testing::Test {
protected:
    CMSDeviceSearcherExTest() {
        searcher_.setDeviceSearcherListener(&found_);
        searcher_.setDeviceFilterFlag(true);
    }

    // The search must already have ended when stop() returns; nothing here waits for it
    // afterwards.
    void stopAtOnce() {
        const auto start = steady_clock::now();
        searcher_.stop();
        EXPECT_LT(steady_clock::now() - start, 20s);
        EXPECT_FALSE(searcher_.isRunning());
    }

    // Polls until the search ends by itself; running out of time is a failure but doesn't abort
    // the test.
    void waitForEnd(steady_clock::duration limit) {
        const auto end = steady_clock::now() + limit;
        while (searcher_.isRunning() && steady_clock::now() < end) std::this_thread::sleep_for(10ms);
        EXPECT_FALSE(searcher_.isRunning());
    }

    FoundDevices found_;
    CMSDeviceSearcherEx searcher_;
};

auto where(const FoundDeviceInfo& device) {
    return device.getDeviceId() + ' ' + device.getIp() + ':' + std::to_string(device.getControlPort());
}

std::vector<std::string> where(const std::vector<FoundDeviceInfo>& devices) {
    std::vector<std::string> texts;
    for (const FoundDeviceInfo& device : devices) texts.push_back(where(device));
    return texts;
}

/// Addresses for which the system looks for a neighbour.
int countNeighbours() {
    std::ifstream table("/proc/net/arp");
    // A table with headings and two entries gives 2; one that can't be opened gives -1.
    int count = -1;  // the line with the names of the columns
    for (std::string line; std::getline(table, line);) ++count;
    return count;
}

}  // namespace

TEST_F(CMSDeviceSearcherExTest, ReportsWhoAnswersOnceAndWhereItWasReached) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "CAM", "ip": "10.1.0.130"}, {"id": "SLOW", "ip": "10.1.0.140", "script": ["* delay=1200"]},
             {"id": "LIAR", "ip": "10.1.0.150", "script": ["30541 <DeviceSummaryInfo DeviceId='LIAR' DeviceIP='1.2.3.4'/>"]},
             {"id": "JUNK", "ip": "10.1.0.160", "script": ["30541 garbage"]},
             {"id": "OTHER", "ip": "10.1.0.170", "script": ["30541 number=10000"]}]
END)")) {
        return;
    }
    ASSERT_TRUE(searcher_.addSearchDeviceIPRange("10.1.0.100", "10.1.0.200"));
    ASSERT_TRUE(searcher_.addSearchDeviceIPRange("10.1.0.128", "10.1.0.255"));
    ASSERT_TRUE(searcher_.addSearchDeviceIP("10.9.9.9"));  // no way leads there
    searcher_.setSearchCount(2);
    ASSERT_EQ(searcher_.start(), 0);
    EXPECT_EQ(searcher_.start(), -11);
    EXPECT_EQ(searcher_.getAddressCount(), 157u);
    waitForEnd(30s);
    EXPECT_EQ(searcher_.getProbedCount(), 157u);
    // take() lingers briefly after the third report, so a device reported again in the second
    // round would show up as a fourth and fail the match.
    EXPECT_THAT(where(found_.take(3)),
                UnorderedElementsAre("CAM 10.1.0.130:30001", "SLOW 10.1.0.140:30001", "LIAR 10.1.0.150:30001"));
}

// All of 192.168 behind a router.
TEST_F(CMSDeviceSearcherExTest, FindsEveryDeviceOfAWideRange) {
    if (!isInDeviceNetwork(R"(
        ip route add 192.168.0.0/16 via 10.1.0.2
        ip -n cams0 route add local 192.168.0.0/16 dev lo
        python3 -c '
import json
print(json.dumps([dict(id=f"CAM-{n}", ip=f"192.168.{n}.{n * 7 % 255 + 1}") for n in range(64)]))' | devices 0)")) {
        return;
    }
    ASSERT_TRUE(searcher_.addSearchDeviceIPRange("192.168.0.1", "192.168.63.255"));
    ASSERT_EQ(searcher_.start(), 0);
    waitForEnd(100s);
    EXPECT_EQ(found_.take(64).size(), 64u);
}

TEST_F(CMSDeviceSearcherExTest, LeavesRoomInTheNeighbourTable) {
    // With a /16 on cam0 the whole range is directly attached, so each probed address needs a
    // neighbour entry of its own instead of sharing a router's.
    if (!isInDeviceNetwork("ip address add 10.2.0.1/16 dev cam0\n")) return;
    ASSERT_TRUE(searcher_.addSearchDeviceIPRange("10.2.0.2", "10.2.255.254"));
    ASSERT_EQ(searcher_.start(), 0);
    await("400 neighbours", [] { return countNeighbours() >= 400; });
    // Gives a search that doesn't hold back the time to go past the limit.
    std::this_thread::sleep_for(2s);
    EXPECT_LE(countNeighbours(), 520) << "half of the usual 1024";
    stopAtOnce();
}

TEST_F(CMSDeviceSearcherExTest, TheWidestRangeTakesNoTimeAndEndsAtOnce) {
    if (!isInDeviceNetwork("")) return;
    ASSERT_TRUE(searcher_.addSearchDeviceIPRange("0.0.0.0", "255.255.255.255"));
    EXPECT_FALSE(searcher_.addSearchDeviceIPRange("192.168.0.1", "x"));
    EXPECT_FALSE(searcher_.addSearchDeviceIPRange("10.0.0.5", "10.0.0.1"));
    ASSERT_EQ(searcher_.start(), 0);
    // The full range is 2^32 addresses, one more than 32 bits can hold. The two rejected ranges
    // have added nothing.
    EXPECT_EQ(searcher_.getAddressCount(), 1ull << 32);
    std::this_thread::sleep_for(100ms);
    EXPECT_TRUE(searcher_.isRunning());
    stopAtOnce();

    // An empty list is no error: the search starts and ends by itself.
    searcher_.clearSearchDeviceIP();
    ASSERT_EQ(searcher_.start(), 0);
    waitForEnd(10s);
}

}  // namespace pelorus
