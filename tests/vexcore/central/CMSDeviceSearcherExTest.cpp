#include "vexcore/CMSDeviceSearcherEx.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/vexcore/central/Announcements.h"
#include "tests/vexcore/central/NearDevice.h"
#include "tests/vexcore/central/Told.h"
#include "vexcore/protocol/CommandDatagram.h"

using testing::ElementsAre;

namespace vexcore {

TEST(CMSDeviceSearcherExTest, AsksEachAddressWhoLivesThereAndReportsChanges) {
    if (!quenor::isInNamespace(quenor::twoNetworks)) return;
    Told told;
    NearDevice device(0, 130);
    CMSDeviceSearcherEx searcher;
    searcher.setDeviceSearcherListener(&told);
    searcher.setDeviceFilterFlag(true);
    searcher.setSearchCount(-1);
    EXPECT_FALSE(searcher.addSearchDeviceIPRange("10.1.0.128", "x"));
    EXPECT_FALSE(searcher.addSearchDeviceIPRange(nullptr, "10.1.0.128"));
    EXPECT_TRUE(searcher.addSearchDeviceIPRange("10.1.0.129", "10.1.0.131"));
    EXPECT_TRUE(searcher.addSearchDeviceIP("10.1.0.130"));
    ASSERT_EQ(searcher.start(), 0);
    EXPECT_EQ(searcher.start(), -11);
    for (const char* id : {"CAM", "CAM", "NEW"}) {
        quenor::Endpoint asker;
        const auto question = CommandDatagram::read(device.hearOwn(&asker));
        ASSERT_TRUE(question);
        // 401, read, sub-command 10, of no device in particular
        EXPECT_EQ(question->command.substr(0, 4), number(401, 4));
        EXPECT_EQ(question->command.substr(76),
                  std::string(108, '\0') + number(2, 1) + number(10, 2) + std::string(40, '\0'));
        device.tell("junk", asker);
        device.tell(CommandDatagram::write(asSummary(id)), asker);
    }
    EXPECT_THAT(told.take(2), ElementsAre("CAM 10.1.0.130", "NEW 10.1.0.130"));
}

TEST(CMSDeviceSearcherExTest, TheWidestRangeTakesNoTimeAndEndsWithinItsListener) {
    if (!quenor::isInNamespace(quenor::twoNetworks)) return;
    Told told;
    NearDevice device(0, 130);
    CMSDeviceSearcherEx searcher;
    searcher.setDeviceSearcherListener(&told);
    told.inside = [&] { searcher.stop(); };
    ASSERT_TRUE(searcher.addSearchDeviceIP(device.getIp().c_str()));
    ASSERT_TRUE(searcher.addSearchDeviceIPRange("0.0.0.0", "255.255.255.255"));
    ASSERT_EQ(searcher.start(), 0);
    quenor::Endpoint asker;
    device.hearOwn(&asker);
    device.tell(asSummary("CAM"), asker);
    EXPECT_THAT(told.take(1), ElementsAre("CAM 10.1.0.130"));
}

}  // namespace vexcore
