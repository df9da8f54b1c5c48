#include "vexcore/recording/RecordService.h"

#include <gmock/gmock.h>

#include "tests/vexcore/recording/TestDisks.h"

using namespace vexcore;
using testing::ElementsAre;

namespace {

const RecordReason ByPlan{0, 0}, ByHand{0, 1}, Movement{1, 2};
std::int64_t now() { return quenor::Clock::localWall() / 1'000'000; }

}  // namespace

TEST(RecordService, RecordsWhileThereIsAReason) {
    TestDisks disks({"a", "b"});
    const RecordInfo source = disks.addCamera(1);
    disks.start();
    TestPictures camera(now() - 100);
    {
        RecordService service(source, disks.directories, *disks.writers, disks);
        const auto send = [&](int pictures) {
            for (int i = 0; i < pictures; ++i) ASSERT_EQ(service.push(camera.next()), 0);
        };
        service.setSecondsBefore(2);
        send(110);
        EXPECT_EQ(service.getState(), -2);
        service.setReasons({Movement}, false);
        EXPECT_EQ(service.getState(), -10);
        send(100);
        service.setReasons({Movement, ByPlan}, false);
        send(55);
        service.setReasons({}, false);
        EXPECT_EQ(service.getState(), -2);
        disks.awaitState(-2);
        send(100);
    }
    disks.writers.reset();
    EXPECT_EQ(disks.recorded(source), range(50, 265));
    EXPECT_THAT(disks.states(), ElementsAre(0, -2));
    EXPECT_THAT(disks.alarms(), ElementsAre(11));
}
