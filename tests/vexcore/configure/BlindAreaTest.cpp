/*
 * Checks against a simulated device that a blind area is picked by its id out of an answer that
 * lists others too.
 */
#include <gtest/gtest.h>

#include <string>

#include "tests/vexcore/OlderDevice.h"
#include "vexcore/BlindAreaParamV2.h"
#include "vexcore/RemoteBlindAreaConfigure.h"

namespace vexcore {
namespace {

/// Some devices tell all areas, whichever they are asked for.
TEST(RemoteBlindAreaConfigure, GivesNoOtherAreaThanTheOneThatIsWanted) {
    const OlderDevice device;
    RemoteBlindAreaConfigure areas(device.account());
    ASSERT_EQ(areas.open(), 0);
    const std::string begin = "401/160 <BlindAreaParamList>", end = "</BlindAreaParamList>";
    const auto area = [](const std::string& id) {
        return "<BlindAreaParam AreaId='" + id + "'><ColorParam/></BlindAreaParam>";
    };
    BlindAreaParamV2 found;
    device.tell(begin + area("3") + area("7") + end);
    EXPECT_EQ(areas.getBlindAreaParamV2(1, 7, found), 0);
    EXPECT_EQ(found.getAreaId(), 7);
    // Area 7 is now missing from the answer, so the call has to fail with -404 instead of giving
    // area 3, and the record keeps what the call before put into it.
    device.tell(begin + area("3") + end);
    EXPECT_EQ(areas.getBlindAreaParamV2(1, 7, found), -404);
    EXPECT_EQ(found.getAreaId(), 7);
}

}  // namespace
}  // namespace vexcore
