#include <gtest/gtest.h>

#include <atomic>
#include <new>

#include "tests/Await.h"
#include "tests/RefusedMemory.h"
#include "vexcore/CMSAlarmCenter2.h"
#include "vexcore/DeviceInfoEx.h"

namespace vexcore {
namespace {

/// That somebody has told how a device is doing.
struct News : IAlarmCenter2MessageListener {
    int onMessage(const char*, const char*, int) override {
        hasCome = true;
        return 0;
    }
    std::atomic<bool> hasCome{false};
};

/// The first one to close in a process.
TEST(Memory, MayRunOutWhileAnAlarmCentreCloses) {
    CMSAlarmCenter2 centre;
    ASSERT_EQ(centre.open(), 0);
    try {
        const quenor::RefusedMemory refused(0);
        centre.close();
    } catch (const std::bad_alloc&) {
    }
    EXPECT_EQ(centre.open(), 0);
}

/// Whichever piece of memory is refused, the centre opens in the end and looks after its device.
TEST(Memory, MayRunOutForAMomentWhileAnAlarmCentreOpens) {
    DeviceInfoEx nobody;
    InetAddr address;
    address.setIP("127.0.0.1");
    address.setPORT(1);
    nobody.setDeviceAddr(address);
    bool wasRefused = true;
    for (long after = 0; wasRefused; ++after) {
        SCOPED_TRACE(after);
        News news;
        CMSAlarmCenter2 centre;
        centre.setMessageListener(&news);
        ASSERT_EQ(centre.addDevice(nobody), 0);
        {
            const quenor::RefusedMemory refused(after);
            bool isOpen = false;
            try {
                isOpen = centre.open() == 0;
            } catch (const std::bad_alloc&) {
            }
            ASSERT_TRUE(isOpen || centre.open() == 0);
            await("either", [&] { return refused.hasHappened() || news.hasCome; });
            wasRefused = refused.hasHappened();
        }
        news.hasCome = false;
        centre.setMessageListener(&news);  // who hears how the device is doing now
        await("its state", [&] { return news.hasCome.load(); });
    }
}

}  // namespace
}  // namespace vexcore
