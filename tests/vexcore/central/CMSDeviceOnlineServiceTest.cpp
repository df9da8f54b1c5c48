#include "vexcore/CMSDeviceOnlineService.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/vexcore/central/Announcements.h"
#include "tests/vexcore/central/NearDevice.h"
#include "tests/vexcore/central/Told.h"
#include "vexcore/InetAddr.h"
#include "vexcore/protocol/CommandDatagram.h"

using quenor::Endpoint;
using testing::ElementsAre;

namespace vexcore {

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

TEST(CMSDeviceOnlineServiceTest, AsksAddedAddressesUntilTheyAnnounceThemselves) {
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
    device.tellAll(inXml("CAM", "Gate"));
    EXPECT_EQ(device.hearOwn(nullptr, 12000), "");
}

}  // namespace vexcore
