#include "vexcore/CMSDeviceOnlineService.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <iostream>
#include <iterator>
#include <new>
#include <utility>

#include "tests/TestFolder.h"
#include "tests/vexcore/central/Announcements.h"
#include "tests/vexcore/central/NearDevice.h"
#include "tests/vexcore/central/Told.h"
#include "vexcore/CMSDeviceModifyer.h"
#include "vexcore/HostNetwork.h"
#include "vexcore/InetAddr.h"
#include "vexcore/protocol/CommandDatagram.h"

using quenor::Endpoint;
using testing::ElementsAre;

namespace vexcore {
namespace {

/// A hundred simulated devices in each of two networks, whose ids begin with NET0 and NET1. They have no names: most
/// announcements leave the name out, and the answer that tells it later would be a change. The test program inherits
/// the pipes on which they take orders, and they end with it.
const std::string manyDevices = "TEST_FOLDER='" + testFolder() + "'" + quenor::twoNetworks + R"(
for n in 0 1; do
    for host in $(seq 20 130); do echo "address add 10.1.$n.$host/24 dev eth0"; done | ip -n cams$n -batch -
    mkfifo /run/orders$n
    stranger $n python3 "$TEST_FOLDER/device/device.py" --older --count 100 --id NET$n-00 --ip 10.1.$n.20 --port 30001 \
        --name '' --adapter all </run/orders$n >/run/answers$n &
done
exec 8>/run/orders0 9>/run/orders1
until [ -s /run/answers0 ] && [ -s /run/answers1 ]; do sleep 0.05; done
)";

void order(int network, const char* line) { ASSERT_GT(dprintf(8 + network, "%s\n", line), 0); }

std::vector<std::string> all(int network, const std::string& state) {
    std::vector<std::string> texts;
    for (int i = 0; i < 100; ++i) {
        const std::string number = std::to_string(i);
        texts.push_back("NET" + std::to_string(network) + '-' + (i < 10 ? "0" : "") + number + ' ' + state);
    }
    return texts;
}

/// Takes that many changes, and tells how long they took.
std::vector<std::string> takeSorted(Told& told, std::size_t count) {
    const auto start = std::chrono::steady_clock::now();
    auto texts = told.take(count, std::chrono::minutes(1));
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    std::cout << texts.size() << " changes after " << time.count() << " s\n";
    std::ranges::sort(texts);
    return texts;
}

}  // namespace

TEST(CMSDeviceOnlineServiceTest, FollowsTwoHundredDevicesBehindTwoAdapters) {
    if (!quenor::isInNamespace(manyDevices)) return;
    Told told;
    CMSDeviceOnlineService service;
    service.setDeviceOnlineListener(&told);
    ASSERT_EQ(service.start(), 0);
    std::vector<std::string> everybody = all(0, "1");
    std::ranges::copy(all(1, "1"), std::back_inserter(everybody));
    EXPECT_EQ(takeSorted(told, 200), everybody);
    order(1, "vanish");
    EXPECT_EQ(takeSorted(told, 100), all(1, "0"));
    order(1, "return");
    EXPECT_EQ(takeSorted(told, 100), all(1, "1"));

    HostNetwork wanted;
    wanted.setDeviceId("NET1-07");
    wanted.setLocalIp("10.1.1.130");
    wanted.setLocalSubnetMask("255.255.255.0");
    wanted.setControlPort(30001);
    InetAddr everywhere;
    everywhere.setIP("0.0.0.0");
    EXPECT_EQ(CMSDeviceModifyer().setHostNetwork(everywhere, wanted), 0);
    while (told.getAddress("NET1-07") != "10.1.1.130") {  // once its old one is silent
        ASSERT_FALSE(told.take(1, std::chrono::minutes(1)).empty());
    }
}

TEST(CMSDeviceOnlineServiceTest, TellsALaterListenerWhoIsThere) {
    if (!quenor::isInNamespace(quenor::twoNetworks)) return;
    Told told, later;
    NearDevice device(0);
    CMSDeviceOnlineService service;
    service.setDeviceOnlineListener(&told);
    ASSERT_EQ(service.start(), 0);
    device.hearGroup();
    device.tellAll(inXml("CAM"));
    EXPECT_THAT(told.take(1), ElementsAre("CAM 1"));
    service.setDeviceOnlineListener(&later);
    EXPECT_THAT(later.take(1), ElementsAre("CAM 1"));
    service.stop();
    ASSERT_EQ(service.start(), 0);
    device.tellAll(inXml("CAM"));
    EXPECT_THAT(later.take(1), ElementsAre("CAM 1")) << "it begins anew";
}

TEST(CMSDeviceOnlineServiceTest, GoesOnAfterMemoryRanOutInACall) {
    if (!quenor::isInNamespace(quenor::twoNetworks)) return;
    Told told;
    told.inside = [isFirst = true]() mutable {
        if (std::exchange(isFirst, false)) throw std::bad_alloc();
    };
    NearDevice device(0);
    CMSDeviceOnlineService service;
    service.setDeviceOnlineListener(&told);
    ASSERT_EQ(service.start(), 0);
    device.hearGroup();
    for (const char* id : {"CAM", "OTHER"}) {
        device.tellAll(inXml(id));
        EXPECT_THAT(told.take(1), ElementsAre(id + std::string(" 1")));
    }
}

TEST(CMSDeviceOnlineServiceTest, AStrangerMovesNoDevice) {
    if (!quenor::isInNamespace(quenor::twoNetworks)) return;
    Told told;
    NearDevice device(0), stranger(1), another(1, 140);
    CMSDeviceOnlineService service;
    service.setDeviceOnlineListener(&told);
    ASSERT_EQ(service.start(), 0);
    device.hearGroup();
    device.tellAll(inXml("CAM"));
    EXPECT_THAT(told.take(1), ElementsAre("CAM 1"));
    for (const auto port : {31001, 31002}) stranger.tellAll(inXml("CAM", "Trap", 22), std::uint16_t(port));
    another.tellAll(inXml("OTHER"));
    EXPECT_THAT(told.take(1), ElementsAre("OTHER 1"));
    EXPECT_EQ(told.getAddress("CAM"), device.getIp());
}

TEST(CMSDeviceOnlineServiceTest, AsksAddedAddressesWhileTheyDoNotAnnounceThemselves) {
    if (!quenor::isInNamespace(quenor::twoNetworks)) return;
    Told told;
    NearDevice device(0);
    CMSDeviceOnlineService service;
    service.setDeviceOnlineListener(&told);
    InetAddr address;
    address.setIP(device.getIp().c_str());
    service.addSearchAddress(address);
    ASSERT_EQ(service.start(), 0);
    const std::string whoIsThere = CommandDatagram::write(buildCommand(21, ""));
    Endpoint asker;
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(device.hearOwn(&asker), whoIsThere);
        EXPECT_FALSE(device.hearOwn(&asker).empty());
        device.tell(asSummary("CAM"), asker);
    }
    EXPECT_THAT(told.take(1), ElementsAre("CAM 1"));
    const auto last = std::chrono::steady_clock::now();
    device.tellAll(inXml("CAM", "Gate"));
    EXPECT_EQ(device.hearOwn(nullptr, 30'000), whoIsThere) << "it has fallen silent";
    EXPECT_GT(std::chrono::steady_clock::now() - last, std::chrono::milliseconds(10'500))
        << "once it is in doubt, after twelve seconds, and not after ten as an address that says nothing by itself";
}

}  // namespace vexcore
