#include "base/thread/WithinMemory.h"
#include "tests/RefusedMemory.h"
#include "tests/vexcore/recording/TestDisks.h"
#include "vexcore/recording/RecordedCamera.h"

namespace vexcore {
namespace {

const RecordReason ByPlan{0, 0};

/// Whether all that comes is stored, within some seconds.
template <class Send>
bool isRecorded(const RecordService& service, Send send) {
    const int before = service.getStatus().steps;
    for (int i = 0; i < 30; ++i) {
        send(25);
        usleep(100'000);
        const RecordServiceStatus status = service.getStatus();
        if (status.steps > before && status.state == RecordServiceStatus::NoData && service.getState() == 0)
            return true;
    }
    return false;
}

TEST(MemoryTest, MayRunOutWhenARecordingBegins) {
    bool wasRefused = true;
    for (long after = 0; wasRefused; ++after) {
        SCOPED_TRACE(after);
        TestDisks disks({"a"});
        disks.start();
        const RecordInfo source = disks.addCamera(1);
        RecordedCamera camera(source, disks.directories, *disks.threads, disks, 3 << 20);
        TestPictures pictures(noonOfToday());
        const auto send = [&](int count) {
            for (; count > 0; --count) camera.push(pictures.next());
        };
        AlarmRecordPolicy alarms;
        alarms.setAlarmRecordOpenState(true);
        alarms.setAlarmRecordTime(10, 30);
        camera.update([&](RecordReasons& reasons) { reasons.setPolicy({}, alarms); });
        send(100);
        usleep(20'000);
        ScheduleRecordPolicy plan;
        plan.setScheduleRecordOpenState(true);
        plan.setScheduleRecordType(1);
        {
            const quenor::RefusedMemory refused(after);
            quenor::withinMemory(
                "", [&] { camera.update([&](RecordReasons& reasons) { reasons.setPolicy(plan, alarms); }); });
            wasRefused = refused.hasHappened();
        }
        camera.update({});  // as the clock does
        EXPECT_TRUE(isRecorded(camera.service(), send));
    }
}

TEST(MemoryTest, MayRunOutWhenAFileIsClosed) {
    bool wasRefused = true;
    for (long after = 0; wasRefused; ++after) {
        SCOPED_TRACE(after);
        TestDisks disks({"a"});
        disks.start();
        const RecordInfo source = disks.addCamera(1);
        RecordService service(source, disks.directories, *disks.threads, disks);
        TestPictures pictures(noonOfToday());
        const auto send = [&](int count) {
            for (; count > 0; --count) service.push(pictures.next());
        };
        service.setReasons({ByPlan}, false);
        send(60);
        disks.awaitState(0);
        usleep(30'000);
        {
            const quenor::RefusedMemory refused(after);
            service.reopen();
            usleep(30'000);
            wasRefused = refused.hasHappened();
        }
        EXPECT_TRUE(isRecorded(service, send));
    }
}

}  // namespace
}  // namespace vexcore
