#include "vexcore/recording/RecordService.h"

#include <gmock/gmock.h>

#include <fstream>
#include <future>
#include <sstream>
#include <thread>

#include "platform/DiskFault.h"
#include "tests/Await.h"
#include "tests/vexcore/recording/TestDisks.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/archive/EndingRecording.h"
#include "vexcore/media/TransportReader.h"
#include "vexcore/pictures/SnapshotDirectory.h"
#include "vexcore/pictures/SnapshotSearch.h"
#include "vexcore/playback/RecordSearch.h"
#include "vexcore/recording/RecordedCamera.h"

using namespace vexcore;
using quenor::DiskFault;
using testing::Contains;
using testing::ElementsAre;

namespace {

const RecordReason ByPlan{0, 0}, ByHand{0, 1}, Movement{1, 2};
std::int64_t now() { return quenor::Clock::localWall() / 1'000'000; }

/// A camera with its recorder.
struct Camera {
    Camera(TestDisks& disks, int number, int group = 0, int bytesPerSecond = 20'000)
        : source(disks.addCamera(number, group)),
          pictures(noonOfToday(), bytesPerSecond),
          service(std::make_unique<RecordService>(source, disks.directories, *disks.threads, disks)) {}
    /// How many pictures were refused.
    int send(int count) {
        int refused = 0;
        for (int i = 0; i < count; ++i) refused += service->push(pictures.next()) != 0;
        return refused;
    }
    /// The same while time passes.
    void sendSlowly(int count, PictureClock& clock) {
        for (; count > 0; --count, clock.next()) EXPECT_EQ(send(1), 0);
    }
    /// Until all that came is on a disk, except for the pictures that still grow into a group.
    void awaitDisk() const {
        await("all to be stored", [&] { return service->getStatus().state == RecordServiceStatus::NoData; });
    }

    const RecordInfo source;
    TestPictures pictures;
    std::unique_ptr<RecordService> service;
};

}  // namespace

TEST(RecordService, RecordsWhileThereIsAReason) {
    PictureClock clock;
    TestDisks disks({"a", "b"});
    disks.start();
    Camera camera(disks, 1);
    camera.service->setSecondsBefore(2);
    camera.sendSlowly(110, clock);
    EXPECT_EQ(camera.service->getState(), -2);
    camera.service->setReasons({Movement}, false);
    EXPECT_THAT(camera.service->getState(), testing::AnyOf(-10, 0));  // what was held may be written already
    camera.send(100);
    camera.service->setReasons({Movement, ByPlan}, true);
    camera.send(55);
    disks.awaitState(0);
    EXPECT_EQ(camera.service->getState(), 0);
    camera.service->setReasons({}, false);
    EXPECT_EQ(camera.service->getState(), -2);
    disks.awaitState(-2);
    camera.sendSlowly(100, clock);
    camera.service->setReasons({ByHand}, false);
    camera.send(30);
    camera.service.reset();
    disks.threads.reset();
    std::vector<int> expected = range(50, 265), later = range(300, 395);
    expected.insert(expected.end(), later.begin(), later.end());
    EXPECT_EQ(disks.recorded(camera.source), expected);
    EXPECT_THAT(disks.states(), ElementsAre(0, -2, 0, -2));
    EXPECT_THAT(disks.alarms(), ElementsAre(11, 11));

    // Who looks for an alarm finds its seconds; what was locked stays so, and nothing else is.
    std::vector<RecordFindings> found;
    ASSERT_EQ(searchRecords(disks.disks, {}, found), 0);
    std::int64_t locked = 0, all = 0;
    for (const RecordSegment& segment : found.at(0).segments) {
        all += segment.end - segment.begin;
        if (segment.isLocked) locked += segment.end - segment.begin;
    }
    EXPECT_EQ(locked, 3);
    EXPECT_GT(all, 11);
}

TEST(RecordService, SaysOnceThatPicturesCantBeRecorded) {
    TestDisks disks({"a"});
    disks.start();
    Camera camera(disks, 1);
    const auto sendUnfit = [&] {
        for (int i = 0; i < 50; ++i) {
            AVData& picture = camera.pictures.next();
            picture.setEncoderType(42);
            EXPECT_EQ(camera.service->push(picture), -1);
        }
        camera.pictures.next().setEncoderType(EncoderType::H264);
    };
    sendUnfit();
    EXPECT_THAT(disks.alarms(), testing::IsEmpty()) << "nobody wants them";
    for (int recording = 1; recording <= 2; ++recording) {
        camera.service->setReasons({ByPlan}, false);
        camera.send(100);
        sendUnfit();
        camera.awaitDisk();
        EXPECT_EQ(camera.service->getState(), -8) << "also when what came before is written later";
        EXPECT_EQ(std::ranges::count(disks.alarms(), RecorderAlarm::WritingFails), recording);
        camera.send(100);
        camera.awaitDisk();
        EXPECT_EQ(camera.service->getState(), 0);
        camera.service->setReasons({}, false);
    }
    const std::string reason = "-6 can't record pictures of encoder type 42";
    EXPECT_STREQ(disks.firstAlarm().getDescription(), reason.c_str());
    std::ostringstream log;
    log << std::ifstream(disks.folder / "log/RecordService.log").rdbuf();
    EXPECT_THAT(log.str(), testing::HasSubstr(reason));
}

TEST(RecordService, StoresWhatACameraSentBeforeItFellSilent) {
    quenor::ClockShift clock;
    TestDisks disks({"a"});
    disks.start();
    Camera camera(disks, 1);
    camera.service->setReasons({ByPlan}, false);
    camera.send(10);
    for (int i = 0; i < 5; ++i) clock.advance(1'000'000);
    disks.awaitState(0);
    EXPECT_EQ(camera.send(5), 0);
    clock.advance(60'000'000);
    camera.awaitDisk();
    camera.service.reset();
    disks.threads.reset();
    EXPECT_EQ(disks.recorded(camera.source), range(0, 15));
}

TEST(RecordService, UsesTheBackupDiskOnlyWhileItIsTold) {
    TestDisks disks({"ordinary", "backup"});
    disks.setForBackups(1);
    disks.start();
    Camera camera(disks, 1);
    camera.service->setReasons({ByPlan}, false);
    for (const bool isBackup : {false, true, false}) {
        camera.service->recordToBackup(isBackup);
        camera.send(100);
        camera.awaitDisk();
    }
    camera.service.reset();
    disks.threads.reset();
    const auto onDisk = [&](std::size_t disk) {
        return picturesIn(play({disks.disks[disk]}, sourceOf(camera.source), {1}));
    };
    const std::vector<int> ordinary = onDisk(0), backup = onDisk(1);
    EXPECT_EQ(ordinary.size() + backup.size(), 300U);
    EXPECT_THAT(backup, testing::AllOf(Contains(150), testing::Not(Contains(50)), testing::Not(Contains(250))));
    EXPECT_EQ(disks.recorded(camera.source), range(0, 300));
}

TEST(RecordService, GoesOnInOneFileAfterAShortStop) {
    TestDisks disks({"a"});
    disks.start();
    Camera camera(disks, 1);
    for (int i = 0; i < 10; ++i) {
        camera.service->setReasons({ByPlan}, false);
        camera.send(33);
        camera.service->setReasons({}, false);
        camera.send(2);
        if (i % 3 == 0) camera.service->reopen();
    }
    camera.service.reset();
    disks.threads.reset();
    EXPECT_EQ(disks.recorded(camera.source), range(0, 348));
    RecordCounts counts;
    EXPECT_EQ(countRecords(disks.disks, sourceOf(camera.source), counts), 0);
    EXPECT_EQ(counts.files, 1);
    // Its own time never goes back.
    const std::string packets = play(disks.disks, sourceOf(camera.source), {1});
    Bytes left = bytesOf(packets.data(), packets.size());
    TransportReader reader;
    TransportFrame frame;
    for (std::uint64_t last = 0, i = 0; reader.read(left, frame); last = frame.time, ++i)
        EXPECT_TRUE(i == 0 || frame.time > last) << i << " " << last << " " << frame.time;
}

TEST(RecordService, GoesOnWhenSoundCameFirstAfterAStop) {
    TestDisks disks({"a"});
    disks.start();
    Camera camera(disks, 1);
    camera.service->setReasons({Movement}, false);
    camera.send(10);
    camera.service->setReasons({}, false);
    disks.awaitState(-2);
    AVData sound;
    sound.setESStreamType(AVData::Audio);
    sound.setEncoderType(EncoderType::G711A);
    sound.setData("sound", 5);
    EXPECT_EQ(camera.service->push(sound), 0);
    camera.send(10);
    camera.service->setReasons({Movement}, false);
    camera.send(10);
    camera.service.reset();
    disks.threads.reset();
    EXPECT_EQ(disks.recorded(camera.source), range(0, 30));
}

TEST(RecordService, LosesNothingWhenACameraSetsItsClock) {
    TestDisks disks({"a"});
    disks.start();
    Camera camera(disks, 1);
    camera.service->setReasons({ByPlan}, false);
    for (const int seconds : {-1, -1000, 1000}) {
        camera.send(30);
        camera.pictures.wait(seconds);
        EXPECT_EQ(camera.send(60), 0) << seconds;
    }
    camera.service.reset();
    disks.threads.reset();
    EXPECT_EQ(disks.recorded(camera.source), range(0, 270));
}

TEST(RecordService, TriesAgainWhenNoDiskWorks) {
    quenor::ClockShift clock;
    TestDisks disks({"a", "b"});
    disks.start();
    Camera camera(disks, 1);
    camera.service->setReasons({ByPlan}, false);
    {
        const DiskFault one(disks.folder / "a", DiskFault::ReadOnly), other(disks.folder / "b", DiskFault::Gone);
        camera.send(75);
        disks.awaitState(-8);
        EXPECT_EQ(camera.service->getState(), -8);
        clock.advance(1'000'000);
        disks.awaitAlarm(9);
    }
    for (const auto& directory : disks.directories.directories()) directory->turn(nullptr);
    clock.advance(1'000'000);
    disks.awaitState(0);
    camera.send(25);
    camera.service.reset();
    disks.threads.reset();
    EXPECT_EQ(disks.recorded(camera.source), range(0, 100));
    EXPECT_THAT(disks.alarms(), ElementsAre(9, 11));
    EXPECT_STREQ(disks.firstAlarm().getDescription(), "-768 hasn't find useable dir");
    std::ostringstream log;
    log << std::ifstream(disks.folder / "log/RecordService.log").rdbuf();
    EXPECT_THAT(log.str(), testing::HasSubstr("[gate_1] set MajorBurst(0),MinorBurst(0) size[1]"));
    EXPECT_THAT(log.str(),
                testing::HasSubstr("[gate_1] nRet:-768 write record date failed for hasn't find useable dir"));
}

/// However often it is tried, and though these recordings are to be kept.
TEST(RecordService, TellsOnceThatADiskIsFull) {
    quenor::ClockShift clock;
    TestDisks disks({"a"}, 1 << 20, 1);
    disks.start();
    Camera first(disks, 1), second(disks, 2);
    for (const Camera* camera : {&first, &second}) disks.directories.setPolicy({sourceOf(camera->source), 0, false, 7});
    first.service->setReasons({ByPlan}, false);
    first.send(75);
    disks.awaitState(0);
    second.service->setReasons({ByPlan}, false);
    second.send(75);
    disks.awaitDiskAlarm(RecorderAlarm::DiskFull);
    clock.advance(1'000'000);
    disks.awaitAlarm(RecorderAlarm::WritingFails);
    disks.directories.directories().front()->turn(&disks);
    const auto told = disks.diskAlarms();
    EXPECT_EQ(std::count(told.begin(), told.end(), RecorderAlarm::DiskFull), 1);
    EXPECT_STREQ(disks.firstAlarm().getDescription(), "-756 clear space failed");
}

/// Of a camera that sends little, minutes may wait in vain by then.
TEST(RecordService, RecordsAtOnceWhatComesAfterARecordingThatFoundNoRoom) {
    quenor::ClockShift clock;
    TestDisks disks({"a"}, 1 << 20, 1);
    disks.start();
    Camera first(disks, 1), second(disks, 2, 0, 500);
    for (const Camera* camera : {&first, &second}) disks.directories.setPolicy({sourceOf(camera->source), 0, false, 7});
    first.service->setReasons({ByPlan}, false);
    first.send(75);
    disks.awaitState(0);
    second.service->setReasons({ByPlan}, false);
    EXPECT_EQ(second.send(1000), 0);
    disks.awaitDiskAlarm(RecorderAlarm::DiskFull);
    second.service->setReasons({}, false);
    second.service->setReasons({Movement}, false);
    const auto directory = disks.directories.directories().front();
    DirectorySettings settings = directory->settings();
    settings.usableSpace *= 3;
    directory->change(settings);
    directory->turn(nullptr);
    second.send(50);
    clock.advance(1'000'000);
    await("the next recording", [&] { return second.service->getState() == 0; });
}

TEST(RecordService, KeepsADiskThatMadeAllCamerasWaitOnce) {
    quenor::ClockShift clock;
    TestDisks disks({"a"});
    for (int camera = 1; camera <= 30; ++camera) disks.addCamera(camera);
    disks.start();
    const auto directory = disks.directories.directories().front();
    const auto write = [&](int slowWrites) {
        directory->countWritten(0, 0);
        for (int i = 0; i < slowWrites; ++i) directory->countWritten(1000, 3'500'000);
        clock.advance(601'000'000);
        directory->countWritten(0, 0);
    };
    write(50);
    disks.awaitDiskAlarm(RecorderAlarm::DiskFailed);
    write(30);
    directory->turn(&disks);
    EXPECT_EQ(disks.diskAlarms().back(), RecorderAlarm::DiskWorks);
}

TEST(RecordService, SaysNothingOfWritingWhileTheCameraIsLost) {
    TestDisks disks({"a"});
    disks.start();
    Camera camera(disks, 1);
    camera.service->setReasons({ByPlan}, false);
    camera.service->setLost(true);
    camera.send(75);
    camera.service.reset();
    disks.threads.reset();
    EXPECT_EQ(disks.recorded(camera.source), range(0, 75));
    EXPECT_THAT(disks.states(), testing::IsEmpty());

    TestDisks none({});
    none.start();
    Camera another(none, 1);
    another.service->setReasons({ByPlan}, false);
    another.service->setLost(true);
    another.send(75);
    another.service.reset();
    none.threads.reset();
    EXPECT_THAT(none.states(), testing::IsEmpty());
}

TEST(RecordService, NeverWaitsForADisk) {
    TestDisks disks({"a"});
    disks.start();
    Camera camera(disks, 1);
    {
        DiskFault hanging(disks.folder / "a", DiskFault::Stuck);
        camera.service->setReasons({ByPlan}, false);
        camera.send(50);
        hanging.awaitCall();
        camera.service->setReasons({}, false);
        camera.service->setReasons({ByHand}, false);
        camera.service->reopen();
        camera.send(50);
        camera.service.reset();
    }
    disks.threads.reset();
    EXPECT_EQ(disks.recorded(camera.source), range(0, 100));
}

TEST(RecordService, IsEndingUntilAllIsStored) {
    TestDisks disks({"a"});
    disks.start();
    Camera camera(disks, 1);
    {
        DiskFault hanging(disks.folder / "a", DiskFault::Stuck);
        for (const RecordReason& reason : {ByPlan, ByHand}) {
            camera.service->setReasons({reason}, false);
            camera.send(50);
            hanging.awaitCall();
            camera.service->setReasons({}, false);
        }
    }
    EndingRecording::await({});
    EXPECT_EQ(disks.recorded(camera.source), range(0, 100));
}

TEST(RecordService, TellsThatItsOnlyDiskHangs) {
    quenor::ClockShift clock;
    TestDisks disks({"a"}, 1 << 20, 2);
    disks.start();
    Camera camera(disks, 1);
    camera.service->setReasons({ByPlan}, false);
    camera.send(75);
    disks.awaitState(0);
    {
        const DiskFault hanging(disks.folder / "a", DiskFault::Stuck);
        camera.send(50);
        for (int i = 0; i < 1000 && disks.states().size() < 2; ++i) {
            clock.advance(1'000'000);
            camera.send(1);
            usleep(1000);
        }
        EXPECT_THAT(disks.states(), ElementsAre(0, -8));
    }
}

TEST(RecordService, StoresPicturesOneByOne) {
    TestDisks others({});
    const auto disk = std::make_shared<LocalDisk>(others.folder / "");
    RecordDirectories directories([&](const DirectorySettings& settings) {
        const auto directory = std::make_shared<SnapshotDirectory>(settings, disk);
        directory->turn(nullptr);
        return directory;
    });
    const RecordInfo source("gate", "10.0.0.5", 1);
    directories.setPolicy({sourceOf(source)});
    DirectorySettings settings;
    settings.root = disk->root();
    directories.setDirectories({settings});
    TestPictures pictures(now());
    PictureClock clock;
    {
        RecordService service(source, directories, *others.threads, others, 1 << 20, TSFrameQueue::Frames::Pictures);
        service.setSecondsBefore(1);
        for (int i = 0; i < 100; ++i) {
            if (i == 75) service.setReasons({{2, 7}}, false);  // an alarm that recordings don't know
            AVData picture;
            picture = pictures.next();
            picture.setEncoderType(EncoderType::MJPEG);
            ASSERT_EQ(service.push(picture), 0);
            clock.next();
        }
    }
    others.threads.reset();
    std::vector<StoredSnapshot> found;
    EXPECT_EQ(searchSnapshots({disk}, {.policyTypes = 2}, found), 0);
    ASSERT_EQ(found.size(), 26 + 25);
    std::string picture;
    EXPECT_EQ(readSnapshot({disk}, sourceOf(source), found.back().time, picture), 0);
    EXPECT_EQ(picturesIn(picture), std::vector{99});
    directories.stop();
}

/// The pictures that were being written when it was given up are there twice, and played once.
TEST(RecordService, GoesOnElsewhereWhenADiskHangsForGood) {
    TestDisks disks({"a", "b"});
    disks.start();
    Camera camera(disks, 1);
    camera.service->setReasons({ByPlan}, false);
    camera.send(30);
    disks.awaitState(0);
    const bool isOnA = std::filesystem::exists(disks.folder / "a/record/gate_10.0.0.5_1");
    int sent = 30;
    {
        const DiskFault hanging(disks.folder / (isOnA ? "a" : "b"), DiskFault::Stuck);
        while (disks.states().size() < 3) {  // written, failing, written
            sent += camera.send(1) == 0;
            usleep(40'000);
        }
        disks.awaitDiskAlarm(2);
        EXPECT_THAT(disks.states(), ElementsAre(0, -8, 0));
        camera.awaitDisk();
        EXPECT_EQ(camera.service->getState(), 0);
    }
    camera.service.reset();
    disks.threads.reset();
    EXPECT_EQ(disks.recorded(camera.source), range(0, sent));
}

/// The camera that notices it first goes over to the other one, as nobody knows yet that this one hangs, too.
TEST(RecordService, LosesNothingWhereAllDisksHangButTheBackupDisk) {
    PictureClock clock;
    TestDisks disks({"a", "b", "backup"}, 4 << 20);
    disks.setForBackups(2);
    disks.start();
    Camera camera(disks, 1, 0, 500'000);  // more than may wait in any case
    camera.service->setReasons({ByPlan}, false);
    camera.sendSlowly(30, clock);
    disks.awaitState(0);
    {
        DiskFault a(disks.folder / "a", DiskFault::Stuck), b(disks.folder / "b", DiskFault::Stuck);
        while (disks.states().size() < 2) {
            camera.sendSlowly(1, clock);
            usleep(5000);
        }
        a.awaitCall();
        b.awaitCall();
        camera.service->recordToBackup(true);
        for (int i = 0; i < 10 * 25; ++i, usleep(5000)) camera.sendSlowly(1, clock);
        disks.awaitState(0);
    }
    camera.service.reset();
    disks.threads.reset();
    EXPECT_EQ(disks.recorded(camera.source), range(0, camera.pictures.count()));
}

/// Whoever was given up goes on with what he was writing, on the same disks as his successors.
TEST(RecordService, LosesNothingWhenDisksAnswerLate) {
    quenor::ClockShift clock;
    TestDisks disks({"a", "b"}, 200'000, 200);  // each time that somebody takes over, another file begins
    disks.start();
    Camera camera(disks, 1, 0, 1000);  // all of it fits into the queue
    camera.service->setReasons({ByPlan}, false);
    for (int second = 0; second < 150; ++second) {
        EXPECT_EQ(camera.send(25), 0);
        usleep(second % 10 * 200);
        clock.advance(11'000'000);  // whoever is at a disk now has waited for so long
    }
    camera.service.reset();
    disks.threads.reset();
    for (const auto& disk : disks.disks) disk->check();  // the last one may seem to have taken eleven seconds, too
    EXPECT_EQ(disks.recorded(camera.source), range(0, 150 * 25));
}

TEST(RecordService, RaisesAnAlarmWhenADiskIsTooSlow) {
    TestDisks disks({"a"}, 4 << 20);
    disks.start();
    Camera camera(disks, 1, 0, 1'000'000);
    {
        DiskFault hanging(disks.folder / "a", DiskFault::Stuck);
        camera.service->setReasons({ByPlan}, false);
        EXPECT_EQ(camera.send(5 * 25), 0);
        EXPECT_THAT(disks.alarms(), testing::IsEmpty());
        camera.service->setAddress("10.0.0.6");
        EXPECT_GT(camera.send(15 * 25), 0);
        EXPECT_THAT(disks.alarms(), Contains(1));
        EXPECT_STREQ(disks.firstAlarm().getDeviceIP(), "10.0.0.6");
        EXPECT_NE(disks.firstAlarm().getAlarmTime(), 0);
    }
    camera.awaitDisk();
    EXPECT_LT(camera.send(2 * 25), 25);  // goes on with the next key picture
}

TEST(RecordService, FilesACameraWithAWrongClockByItsOwn) {
    TestDisks disks({"a"});
    disks.start();
    const RecordInfo source = disks.addCamera(1);
    TestPictures pictures(86'400);  // 1970
    const std::int64_t begin = now();
    {
        RecordService service(source, disks.directories, *disks.threads, disks);
        service.setReasons({ByPlan}, false);
        for (int i = 0; i < 100; ++i) ASSERT_EQ(service.push(pictures.next()), 0);
    }
    disks.threads.reset();
    EXPECT_EQ(picturesIn(play(disks.disks, sourceOf(source), {begin, begin + 10})), range(0, 100));
}

// Eight cameras record onto a disk that hangs for two seconds, eight onto one that disappears.
TEST(RecordService, GoesOnWhenDisksFail) {
    TestDisks disks({"slow", "lost", "spare"}, 4 << 20, 40);
    disks.setGroup(1, 1);
    disks.setGroup(2, 1);
    disks.start();
    std::vector<std::unique_ptr<Camera>> cameras;
    for (int i = 0; i < 16; ++i) cameras.push_back(std::make_unique<Camera>(disks, i + 1, i % 2, 1'000'000));
    for (const auto& camera : cameras) camera->service->setReasons({ByPlan}, false);
    const auto sendSecond = [&] {
        for (const auto& camera : cameras) EXPECT_EQ(camera->send(25), 0);
    };
    const auto awaitDisks = [&](int group) {
        for (std::size_t i = 0; i < cameras.size(); ++i) {
            if (static_cast<int>(i % 2) == group) cameras[i]->awaitDisk();
        }
    };
    for (int i = 0; i < 3; ++i) {
        sendSecond();
        awaitDisks(0);
        awaitDisks(1);
    }
    {
        const DiskFault lost(disks.folder / "lost", DiskFault::Gone);
        {
            const DiskFault slow(disks.folder / "slow", DiskFault::Stuck);
            sendSecond();
            sendSecond();
            awaitDisks(1);
        }
        for (int i = 0; i < 3; ++i) {
            sendSecond();
            awaitDisks(0);
            awaitDisks(1);
        }
        disks.awaitDiskAlarm(2);
        for (const auto& camera : cameras) camera->service.reset();
        disks.threads.reset();
        disks.directories.stop();
    }
    for (const auto& disk : disks.disks) disk->check();
    for (std::size_t i = 0; i < cameras.size(); ++i) {
        const std::vector<int> recorded = disks.recorded(cameras[i]->source);
        EXPECT_GE(recorded.size(), i % 2 == 0 ? 200 : 175);
        EXPECT_EQ(recorded.back(), 199);
    }
    EXPECT_THAT(disks.states(), testing::Not(Contains(-8)));
}

TEST(RecordService, StartsAndStopsAThousandTimes) {
    TestDisks disks({"a", "b"}, 1 << 18, 100);
    disks.start();
    std::vector<std::thread> threads;
    for (int number = 1; number <= 4; ++number) {
        threads.emplace_back([&disks, number] {
            for (int round = 0; round < 10; ++round) {
                Camera camera(disks, number);
                std::atomic<bool> isEnding{false};
                std::atomic<int> sent{0};
                std::thread sending([&] {
                    for (; !isEnding; ++sent, usleep(500)) camera.send(1);
                });
                for (int i = 0; i < 25; ++i) {
                    camera.service->setSecondsBefore(i % 3);
                    camera.service->setReasons({i % 2 == 0 ? ByPlan : Movement}, i % 5 == 0);
                    if (i % 7 == 0) camera.service->setAddress("10.0.0." + std::to_string(i + 1));
                    if (i % 11 == 0) camera.service->reopen();
                    camera.service->getState();
                    // Most recordings are over before a picture comes.
                    if (const int before = sent; i % 5 == 0) await("two pictures", [&] { return sent >= before + 2; });
                    camera.service->setReasons({}, false);
                }
                isEnding = true;
                sending.join();
            }
        });
    }
    for (std::thread& thread : threads) thread.join();
    disks.threads.reset();
    EXPECT_THAT(disks.states(), Contains(0));
    disks.directories.stop();
    for (const char* disk : {"a", "b"}) EXPECT_EQ(runRecords("check", disks.folder / disk), "\n");
}

TEST(RecordedCamera, TellsLastThatItIsLost) {
    /// Does something when it is told that a camera is recorded.
    struct Told : TestDisks {
        using TestDisks::TestDisks;
        void postState(const RecordInfo& source, int state) override {
            if (state == 0 && meanwhile) {
                other = std::async(std::launch::async, std::exchange(meanwhile, nullptr));
                other.wait_for(std::chrono::seconds(1));  // it may have to wait
            }
            TestDisks::postState(source, state);
        }
        std::function<void()> meanwhile;
        std::future<void> other;
    } disks({"a"});
    disks.start();
    {
        RecordedCamera camera(disks.addCamera(1), disks.directories, *disks.threads, disks, 3 << 20);
        disks.meanwhile = [&] { camera.setConnection(-5); };
        camera.service().setReasons({ByPlan}, false);
        TestPictures pictures(noonOfToday());
        for (int i = 0; i < 60; ++i) camera.push(pictures.next());
        disks.awaitState(0);
        disks.awaitState(-5);
        EXPECT_THAT(disks.states(), ElementsAre(0, -5));
    }
    disks.threads.reset();
}

/// What it still stores ends later, when somebody may have opened it anew.
TEST(RecordedCamera, TellsNothingOlderThanThatItCannotBeReached) {
    /// Does something before it is told that a recording has ended.
    struct Told : TestDisks {
        using TestDisks::TestDisks;
        void postAlarm(const AlarmInfoEx& alarm) override {
            if (alarm.getMinorType() == RecorderAlarm::RecordingEnded) meanwhile();
            TestDisks::postAlarm(alarm);
        }
        std::function<void()> meanwhile;
    };
    for (const bool isOpenAnew : {false, true}) {
        Told disks({"a"});
        disks.start();
        const RecordInfo source = disks.addCamera(1);
        {
            RecordedCamera camera(source, disks.directories, *disks.threads, disks, 3 << 20);
            RecordedCamera next(source, disks.directories, *disks.threads, disks, 3 << 20);
            disks.meanwhile = [&] { (isOpenAnew ? next : camera).setConnection(-5); };
            ScheduleRecordPolicy allTheTime;
            allTheTime.setScheduleRecordOpenState(true);
            camera.update([&](RecordReasons& reasons) { reasons.setPolicy(allTheTime, {}); });
            TestPictures pictures(noonOfToday());
            for (int i = 0; i < 60; ++i) camera.push(pictures.next());
            disks.awaitState(0);
            if (isOpenAnew) camera.close();
            camera.update([](RecordReasons& reasons) { reasons.setPolicy({}, {}); });
            disks.awaitAlarm(RecorderAlarm::RecordingEnded);
            disks.threads.reset();
            EXPECT_EQ(disks.states().back(), -5) << isOpenAnew;
            (isOpenAnew ? next : camera).close();
            EXPECT_EQ(disks.states().back(), -2) << isOpenAnew;
        }
    }
}
