#include "vexcore/RemoteLogManager.h"

#include <gtest/gtest.h>

#include <vector>

#include "tests/vexcore/OlderDevice.h"
#include "vexcore/LogInfo.h"
#include "vexcore/LogRequestParam.h"

namespace vexcore {
namespace {

TEST(RemoteLogManager, AsksOnceMoreUnlessThereAreNoEntries) {
    const OlderDevice device;
    RemoteLogManager log(device.account());
    ASSERT_EQ(log.open(), 0);
    std::vector<LogInfo> entries;
    for (const char* rule : {"402 result=-502 times=1", "402 close times=1"}) {
        device.tell(rule);
        EXPECT_EQ(log.querySystemLog(LogRequestParam(), entries), 0) << rule;
        EXPECT_EQ(entries.size(), 1u);
    }
    device.tell("402 result=-311 times=1");
    EXPECT_EQ(log.querySystemLog(LogRequestParam(), entries), -311);
}

}  // namespace
}  // namespace vexcore
