#include <algorithm>
#include <memory>
#include <optional>

#include "base/thread/WithinMemory.h"
#include "platform/DiskFault.h"
#include "tests/RefusedMemory.h"
#include "tests/vexcore/recording/TestDisks.h"
#include "vexcore/CMSRecordCenter.h"
#include "vexcore/IRecordStateListener.h"
#include "vexcore/RecordPolicyManager.h"
#include "vexcore/media/TransportReader.h"
#include "vexcore/recording/RecordedCamera.h"

namespace vexcore {
namespace {

using quenor::DiskFault;

/// A camera for which time passes as it sends.
struct Camera {
    Camera(TestDisks& all, quenor::ClockShift& time, int number)
        : disks(all), clock(time), source(all.addCamera(number)) {}

    void follow(bool isRecorded) {
        ScheduleRecordPolicy plan;
        plan.setScheduleRecordOpenState(isRecorded);
        plan.setScheduleRecordType(1);
        AlarmRecordPolicy alarms;
        alarms.setAlarmRecordOpenState(true);
        alarms.setAlarmRecordTime(10, 10);  // what it has sent before belongs to the recording
        recorded.update([&](RecordReasons& reasons) { reasons.setPolicy(plan, alarms); });
    }
    void send() {
        clock.advance(40'000);
        const AVData& picture = pictures.next();
        const int result = quenor::withinMemory("a picture", [&] { return recorded.push(picture); });
        if (result == 0) sent.push_back(pictures.count() - 1);
    }
    /// All before the next key picture.
    void sendSecond() {
        do {
            send();
        } while (pictures.count() % 25 != 0);
    }
    /// Until all is stored that doesn't still grow into a group.
    void awaitDisk() {
        sendSecond();
        await("all to be stored", [this] {
            clock.advance(300'000);  // what has failed is tried again after a second
            send();
            return recorded.state() == CameraRecording::Written &&
                   recorded.service().getStatus().state == RecordServiceStatus::NoData;
        });
    }
    /// Lets its disk hang for so long that the other one has to take over.
    void hang() {
        const auto isOn = [this](const std::shared_ptr<Disk>& disk) {
            const RecordDay day{disk->root(), sourceFolderName(sourceOf(source)), dayName(noonOfToday())};
            return DayIndex::of(disk, day)->isGrowing();
        };
        // A slow test's clock may have sent it from one disk to the other just now.
        await("its file", [&] { return std::ranges::count_if(disks.disks, isOn) == 1; });
        const auto disk = std::ranges::find_if(disks.disks, isOn);
        fault = std::make_unique<DiskFault>((*disk)->root(), DiskFault::Stuck);
        sendSecond();
        send();
        await("its disk to hang", [this] {
            clock.advance(1'000'000);
            return recorded.state() == CameraRecording::NotWritten;
        });
        await("the other disk", [this] { return disks.directories.hasDiskFor(sourceOf(source), false); });
    }

    TestDisks& disks;
    quenor::ClockShift& clock;
    const RecordInfo source;
    TestPictures pictures{noonOfToday(), 2000};
    std::vector<int> sent;
    std::optional<RecordThreads> threads{1};
    RecordedCamera recorded{source, disks.directories, *threads, disks, 3 << 20};
    std::unique_ptr<DiskFault> fault;  // last, as the threads wait for its end
};

void hold(Camera& camera) {
    camera.follow(false);
    camera.sendSecond();
}
void record(Camera& camera) {
    hold(camera);
    camera.follow(true);
    camera.awaitDisk();
}

/// As a player sees them.
std::size_t countFrames(const std::string& packets) {
    Bytes left = bytesOf(packets.data(), packets.size());
    TransportReader reader;
    TransportFrame frame;
    std::size_t count = 0;
    while (reader.read(left, frame)) ++count;
    return count;
}

constexpr struct {
    const char* name;
    void (*prepare)(Camera&);
    void (*happen)(Camera&);
    int step;  // the first one looks at each piece of memory by itself
} Moments[] = {
    {"its first picture comes", [](Camera& camera) { camera.follow(true); }, [](Camera& camera) { camera.send(); }, 1},
    {"its recording begins", hold, [](Camera& camera) { camera.follow(true); }, 1},
    {"another disk takes over",
     [](Camera& camera) {
         record(camera);
         camera.hang();
     },
     [](Camera& camera) { camera.send(); }, 1},
    {"another file begins", record,
     [](Camera& camera) {
         camera.recorded.service().reopen();
         camera.awaitDisk();
     },
     10},
};

/// Whichever piece of memory is refused, what the camera sends is recorded, and once.
TEST(Memory, MayRunOutForAMomentWhileACameraIsRecorded) {
    for (const auto& moment : Moments) {
        SCOPED_TRACE(moment.name);
        quenor::ClockShift clock;
        TestDisks disks({"a", "b"}, 1 << 16, 500);
        disks.start();
        bool wasRefused = true;
        for (int after = 0; wasRefused; after += moment.step) {
            SCOPED_TRACE(after);
            Camera camera(disks, clock, after + 1);
            moment.prepare(camera);
            {
                const quenor::RefusedMemory refused(after);
                quenor::withinMemory(moment.name, [&] { moment.happen(camera); });
                wasRefused = refused.hasHappened();
            }
            camera.recorded.update({});  // as the clock does
            camera.awaitDisk();
            camera.fault = nullptr;
            camera.recorded.close();
            camera.threads = std::nullopt;
            for (const auto& disk : disks.disks) disk->check();  // a call may seem to have taken eleven seconds
            const std::string packets = play(disks.disks, sourceOf(camera.source), {1});
            const std::vector<int> stored = picturesIn(packets);
            EXPECT_EQ(countFrames(packets), stored.size() - 1);  // the last one is out when another one begins
            EXPECT_TRUE(std::ranges::includes(stored, camera.sent));
            EXPECT_EQ(std::ranges::adjacent_find(stored, std::ranges::greater_equal()), stored.end());
        }
    }
}

/// Whatever fails for want of memory, an application does again.
template <class Act>
void insist(Act act) {
    while (quenor::withinMemory("a step", act) != 0) continue;
}

TEST(Memory, MayRunOutForAMomentWhileARecorderStarts) {
    RecordPolicyManager& manager = *RecordPolicyManager::getInstance();
    bool wasRefused = true;
    for (int after = 0; wasRefused; after += 7) {
        SCOPED_TRACE(after);
        quenor::ClockShift clock;
        const TempFolder folder;
        RecordDirInfo disk;
        disk.setDiskType(1);
        disk.setDiskName(folder.path().c_str());
        disk.setEnableFlag(true);
        disk.setUsableSpace(600);
        const RecordInfo camera("gate", "10.0.0.5", 1);
        std::unique_ptr<CMSRecordCenter> centre;
        CMSRecorder recorder;
        {
            const quenor::RefusedMemory refused(after);
            insist([&] { centre = std::make_unique<CMSRecordCenter>(); });
            insist([&] { centre->setRecordDirInfoList({disk}); });
            insist([&] { return centre->openRecord("gate", "10.0.0.5", 1, 1, -1, recorder); });
            wasRefused = refused.hasHappened();
        }
        EXPECT_EQ(manager.getRecordServiceState(), 3);
        TestPictures pictures(noonOfToday(), 2000);
        await("a recording", [&] {
            clock.advance(100'000);
            recorder.consume(&pictures.next());
            return manager.getSourceRecordState(camera) == CameraRecording::Written;
        });
    }
}

}  // namespace
}  // namespace vexcore
