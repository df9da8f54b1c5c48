#include "vexcore/RecordPolicyManager.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <condition_variable>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <mutex>
#include <thread>

#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "platform/TimeUnits.h"
#include "tests/Await.h"
#include "tests/TempFolder.h"
#include "tests/vexcore/recording/TestPictures.h"
#include "vexcore/AVDataEX.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/CMSRecordCenter.h"
#include "vexcore/CMSRecordRetriever.h"
#include "vexcore/CMSRecordSearcher.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/IDataResourceManager.h"
#include "vexcore/IRecordStateListener.h"
#include "vexcore/RecordRetriever.h"

using namespace vexcore;

namespace {

using quenor::Second;
constexpr int Group = 3;

RecordPolicyManager& manager() { return *RecordPolicyManager::getInstance(); }

RecordDirInfo directory(const std::string& path) {
    RecordDirInfo info;
    info.setDiskType(1);
    info.setDiskName(path.c_str());
    info.setGroupId(Group);
    info.setEnableFlag(true);
    info.setUsableSpace(600);
    return info;
}

/// Waits for one kind of alarm.
class AlarmWaiter : public IAlarmListenerEx {
public:
    AlarmWaiter(int majorType, int minorType) : major_(majorType), minor_(minorType) {
        manager().addRecordServiceListener(this);
    }
    ~AlarmWaiter() override {
        EXPECT_TRUE(comesTrue([this] { return hasHeard(); })) << major_ << "/" << minor_;
        manager().clearRecordServiceListeners();
    }
    bool hasHeard() const { return hasCome_; }

private:
    int onAlarm(const AlarmInfoEx& alarm) override {
        if (alarm.getMajorType() == major_ && alarm.getMinorType() == minor_) hasCome_ = true;
        return 0;
    }
    const int major_, minor_;
    std::atomic<bool> hasCome_{false};
};

/// Gives a centre disks, and waits until there is a new one that can be recorded on.
void setDisks(CMSRecordCenter& centre, const std::vector<RecordDirInfo>& disks) {
    const AlarmWaiter works(4, 1);
    centre.setRecordDirInfoList(disks);
}

int write(CMSRecorder& recorder, const AVData& picture) {
    AVFrameData frame;
    frame.setDescription(picture);
    frame.setDataEx(picture.getData(), picture.getDataLength());
    return recorder.write(&frame);
}

/// All that was recorded of the camera "gate" 1.
std::vector<int> play(const std::string& path) {
    CMSRecordRetriever::setRecordDirList({directory(path)});
    CMSRecordRetriever retriever;
    RecordInfo camera("gate", "", 1);
    camera.setRecordBeginTime(1);
    EXPECT_EQ(retriever.open(camera), 0);
    std::string played;
    char piece[10'000];
    for (int count; (count = retriever.read(piece, sizeof piece)) > 0;) played.append(piece, std::size_t(count));
    return picturesIn(played);
}

/// Waits for what becomes of recordings.
class StateListener : public IRecordStateListener {
public:
    StateListener() { manager().setRecordStateCallback(this); }
    ~StateListener() override { manager().setRecordStateCallback(nullptr); }

    int onRecordState(const char*, int, int state) override {
        if (during) during();
        const std::lock_guard guard(mutex_);
        states_.push_back(state);
        changed_.notify_all();
        return 0;
    }
    void await(int state) {
        std::unique_lock guard(mutex_);
        const auto found = [&] { return std::find(states_.begin(), states_.end(), state); };
        ASSERT_TRUE(changed_.wait_for(guard, std::chrono::seconds(60), [&] { return found() != states_.end(); }));
        states_.erase(states_.begin(), found() + 1);
    }
    std::function<void()> during;

private:
    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<int> states_;
};

ScheduleRecordPolicy allTheTime() {
    ScheduleRecordPolicy plan;
    plan.setScheduleRecordOpenState(true);
    return plan;
}

std::vector<int> join(std::vector<int> one, const std::vector<int>& other) {
    one.insert(one.end(), other.begin(), other.end());
    return one;
}

/// A recorder with one disk and the camera "gate" 1, which sends pictures at the pace of a clock that tests move.
class Recorded : public testing::Test {
protected:
    Recorded() {
        setDisks(*centre_, {directory(folder_ / "")});
        EXPECT_EQ(centre_->openRecord("gate", "10.0.0.5", 1, Group, 30, recorder_), 0);
    }

    void send(int seconds) {
        for (int i = 0; i < seconds * 25; ++i) {
            EXPECT_EQ(write(recorder_, pictures_.next()), 0);
            clock_.advance(Second / 25);
        }
    }
    void setPolicy(bool isPlanned, const AlarmRecordPolicy& alarms = {}) {
        RecordPolicy policy;
        policy.setDiskGroupId(Group);
        if (isPlanned) policy.setScheduleRecordPolicy(allTheTime());
        policy.setAlarmRecordPolicy(alarms);
        EXPECT_EQ(manager().setRecordPolicy(camera_, policy), 0);
    }
    /// Its reasons end by themselves, a moment after the clock was moved. Then all is stored; if the clock went on
    /// before, the disk would seem to hang.
    void awaitEnd() {
        await("the end of a recording", [&] { return !manager().isRecording(camera_); });
        states_.await(0);
        states_.await(-2);
    }
    /// Ends the recorder first, so that all is stored.
    std::vector<int> play() {
        centre_.reset();
        return ::play(folder_ / "");
    }

    const TempFolder folder_;
    quenor::ClockShift clock_;
    const RecordInfo camera_{"gate", "10.0.0.5", 1};
    StateListener states_;
    std::unique_ptr<CMSRecordCenter> centre_ = std::make_unique<CMSRecordCenter>();
    CMSRecorder recorder_;
    TestPictures pictures_{quenor::Clock::localWall() / Second};
};

TEST_F(Recorded, ForAnAlarmWithTheSecondsAroundIt) {
    AlarmEvent event;
    event.setMajorAlarmType(1);
    event.setAlarmType(2);
    event.setAlarmId(7);
    AlarmRecordPolicy alarms;
    alarms.setAlarmRecordOpenState(true);
    alarms.setAlarmRecordTime(10, 3);
    alarms.addAlarmEvent(event);
    setPolicy(false, alarms);
    EXPECT_FALSE(manager().isRecording(camera_));
    send(30);
    manager().startAlarmRecord("other", 1, 2, 7);
    manager().startAlarmRecord("gate", 1, 2, 8);
    EXPECT_FALSE(manager().isRecording(camera_));
    manager().startAlarmRecord("gate", 1, 2, 7);
    EXPECT_TRUE(manager().isRecording(camera_));
    send(4);
    manager().stopAlarmRecord("gate", 1, 2, 7);
    send(3);
    EXPECT_TRUE(manager().isRecording(camera_));
    clock_.advance(Second);
    awaitEnd();
    send(20);
    EXPECT_EQ(play(), range(19 * 25, 37 * 25)) << "it begins with a key picture";
    CMSRecordSearcher searcher;
    RecordQueryCondition condition;
    condition.setAlarmFlag(true);
    std::vector<RecordQueryResult> results;
    EXPECT_EQ(searcher.query(condition, results), 0);
    ASSERT_EQ(results.size(), 1U);
    EXPECT_STREQ(results[0].getDeviceID(), "gate");
}

TEST_F(Recorded, ByHandAndAllTheTime) {
    send(2);  // all the time, as nobody has said otherwise
    setPolicy(false);
    awaitEnd();
    send(3);
    ManualRecordPolicy manual;
    manual.setRecordInfo(camera_);
    manual.setDelayRecordTime(5);
    EXPECT_EQ(manager().startManualRecord(camera_), -1);
    EXPECT_EQ(manager().addManualRecordPolicy(manual), 0);
    EXPECT_TRUE(manager().hasManualRecordPolicy(camera_));
    EXPECT_EQ(manager().startManualRecord(camera_), 0);
    send(4);
    EXPECT_EQ(manager().getSourceRecordState(camera_) == 0 || manager().getSourceRecordState(camera_) == -10, true);
    clock_.advance(Second);
    awaitEnd();
    send(2);
    EXPECT_TRUE(manager().removeManualRecordPolicy(camera_));
    EXPECT_FALSE(manager().removeManualRecordPolicy(camera_));
    EXPECT_EQ(play(), join(range(0, 50), range(100, 225))) << "it begins with a key picture";
}

TEST_F(Recorded, UntilItIsClosed) {
    CMSRecorder other;
    EXPECT_EQ(centre_->openRecord("gate", "10.0.0.6", 1, Group, 30, other), -11);
    EXPECT_EQ(centre_->openRecord("../gate", "10.0.0.6", 1, Group, 30, other), -734);
    EXPECT_EQ(centre_->openRecord("", "10.0.0.6", 1, Group, 30, other), -734);
    EXPECT_EQ(other.write(nullptr), -1);
    EXPECT_EQ(manager().getRecordServiceState(), 3);
    send(3);
    centre_->closeRecord("gate", "10.0.0.5", 1);
    AVFrameData frame;
    EXPECT_EQ(recorder_.write(&frame), -1);
    EXPECT_EQ(centre_->openRecord("gate", "10.0.0.5", 1, Group, 30, recorder_), 0);
    std::vector<RecordState> list;
    EXPECT_EQ(manager().getRecordStateList(list), 0);
    ASSERT_EQ(list.size(), 1U);
    EXPECT_EQ(list[0].getState(), -10);
    EXPECT_EQ(play(), range(0, 75));
}

TEST_F(Recorded, AndLockedAsSoonAsItHasEnded) {
    RecordRetriever::setRecordDirList({directory(folder_ / "")});
    send(2);
    centre_->closeRecord("gate", "10.0.0.5", 1);
    EXPECT_EQ(RecordRetriever::lockRecord(camera_), 0);
}

TEST_F(Recorded, AsAnApplicationTellsOfAllItsCameras) {
    struct Application : IDataResourceManager {
        bool startCapture(const RecordInfo&, const DeviceBaseInfo&, int, const std::shared_ptr<CMSRecorder>&) override {
            return true;
        }
        int startVideo(const RecordInfo&) override { return 0; }
        bool stopVideo(const RecordInfo&) override { return true; }
        void removeSource(const RecordInfo&) override {}
        void clearSources() override {}
        int getSourceStateList(std::vector<RecordState>& list) override {
            list.insert(list.end(), states.begin(), states.end());
            return 0;
        }
        std::vector<RecordState> states;
    } application;
    const auto stateOf = [](const char* device, int state) {
        RecordState all;
        all.setDeviceId(device);
        all.setCameraId(1);
        all.setState(state);
        return all;
    };
    manager().setDataResourceManager(&application);
    const int unused = -2, begins = -10, lost = -204;
    const struct {
        std::vector<RecordState> sources, all;
    } cases[] = {{{}, {stateOf("gate", begins)}},
                 {{stateOf("gate", 0), stateOf("yard", 0)}, {stateOf("gate", begins), stateOf("yard", unused)}},
                 {{stateOf("gate", lost), stateOf("yard", lost)}, {stateOf("gate", lost)}}};
    for (const auto& [sources, all] : cases) {
        application.states = sources;
        std::vector<RecordState> list;
        EXPECT_EQ(manager().getRecordStateList(list), 0);
        EXPECT_EQ(list, all);
    }
    manager().setDataResourceManager(nullptr);
}

TEST_F(Recorded, WhereItsPolicyAndItsAddressSay) {
    constexpr int OtherGroup = 4;
    std::filesystem::create_directories(folder_ / "b");
    RecordDirInfo other = directory(folder_ / "b");
    other.setGroupId(OtherGroup);
    setDisks(*centre_, {directory(folder_ / ""), other});
    send(2);
    states_.await(0);
    RecordPolicy policy;
    policy.setDiskGroupId(OtherGroup);
    policy.setScheduleRecordPolicy(allTheTime());
    EXPECT_EQ(manager().setRecordPolicy(camera_, policy), 0);
    send(2);
    DeviceBaseInfo device;
    EXPECT_FALSE(manager().updateDeviceIP("gate", device));
    device.setDeviceIP("10.0.0.9");
    EXPECT_TRUE(manager().updateDeviceIP("gate", device));
    send(2);

    const std::vector<int> before = play();
    EXPECT_EQ(join(before, ::play(folder_ / "b")), range(0, 150));
    std::vector<RecordQueryResult> results;
    EXPECT_EQ(CMSRecordSearcher().query({}, results), 0);
    EXPECT_THAT(results,
                testing::Contains(testing::Property(&RecordQueryResult::getDeviceIP, testing::StrEq("10.0.0.9"))));
}

TEST_F(Recorded, WithAnAlarmWhenCamerasSendTooMuch) {
    setPolicy(false);
    manager().setSpeedAlarmThreshold(10);
    AlarmWaiter tooMuch(5, 5);
    await("an alarm", [&] {  // it takes two looks at what has come
        send(1);
        clock_.advance(200 * Second);
        return tooMuch.hasHeard();
    });
    EXPECT_GT(manager().getSpeed(camera_), 10);
    EXPECT_EQ(manager().getSpeed({"gate", "", 2}), -1);
    manager().setSpeedAlarmThreshold(0);
}

/// An application that has a camera itself, and sends its frames when they are wanted.
class OwnCamera : public IDataResourceManager {
public:
    OwnCamera() { manager().setDataResourceManager(this); }
    ~OwnCamera() override { manager().setDataResourceManager(nullptr); }
    std::shared_ptr<CMSRecorder> await() {
        ::await("somebody to want pictures", [this] { return isWanted_.load(); });
        return recorder_;
    }

private:
    bool startCapture(const RecordInfo&, const DeviceBaseInfo&, int,
                      const std::shared_ptr<CMSRecorder>& recorder) override {
        recorder_ = recorder;
        return true;
    }
    int startVideo(const RecordInfo&) override {
        isWanted_ = true;
        return 0;
    }
    bool stopVideo(const RecordInfo&) override { return true; }
    void removeSource(const RecordInfo&) override {}
    void clearSources() override {}

    std::shared_ptr<CMSRecorder> recorder_;
    std::atomic<bool> isWanted_{false};
};

TEST_F(Recorded, FromAnApplicationsOwnCamera) {
    centre_->closeRecord("gate", "10.0.0.5", 1);
    EXPECT_FALSE(manager().getFrameQueue(camera_, recorder_));
    OwnCamera own;
    RecordPolicy policy;
    policy.setDiskGroupId(Group);
    policy.setScheduleRecordPolicy(allTheTime());
    DeviceBaseInfo device;
    device.setDeviceIP("10.0.0.5");
    EXPECT_EQ(manager().setRecordPolicy(camera_, policy, device), 0);
    const auto recorder = own.await();
    for (int i = 0; i < 25; ++i) EXPECT_EQ(recorder->consume(&pictures_.next()), 0);
    for (int i = 0; i < 25; ++i) {
        const AVData& picture = pictures_.next();
        AVDataEX inPieces;
        inPieces.setDescription(picture);
        inPieces.setData({{picture.getData(), 50}, {picture.getData() + 50, picture.getDataLength() - 50}});
        EXPECT_EQ(recorder->consumeEx(&inPieces), 0);
    }
    EXPECT_TRUE(manager().getFrameQueue(camera_, recorder_));
    send(1);
    manager().closeRecord(camera_);
    EXPECT_EQ(recorder->consume(&pictures_.next()), -1);
    EXPECT_EQ(play(), range(0, 75));
}

TEST_F(Recorded, NowhereWithoutDirectories) {
    send(2);
    states_.await(0);
    centre_->setRecordDirInfoList({});
    send(2);
    states_.await(-8);
    centre_->setRecordDirInfoList({directory(folder_ / "")});
    send(2);
    states_.await(0);
    EXPECT_EQ(play(), range(0, 150)) << "what waited is stored";
}

TEST_F(Recorded, BesideDirectoriesThatArePassedOver) {
    RecordDirInfo untyped = directory(folder_ / ""), server = directory("me(pw)@ftp://127.0.0.1:1/rec");
    untyped.setDiskType(0);
    server.setDiskType(3);
    server.setUsableSpace(0);
    EXPECT_FALSE(centre_->setRecordDirInfoList({untyped}));
    send(2);
    states_.await(-8);
    EXPECT_FALSE(centre_->setRecordDirInfoList({server, directory(folder_ / "")}));
    EXPECT_FALSE(centre_->setRecordDirInfoList({untyped, server, directory(folder_ / "")}));
    server.setAttribute(2);
    EXPECT_TRUE(centre_->setRecordDirInfoList({server, directory(folder_ / "")})) << "it is only searched";
    server.setAttribute(1);
    centre_->setRecordDirInfoList({untyped, server, directory(folder_ / "")});
    send(2);
    states_.await(0);

    std::vector<RecordDirInfo> directories, disks;
    manager().getRecordDirInfoList(directories);
    ASSERT_EQ(directories.size(), 3U);
    EXPECT_EQ(directories[0].getStatus(), 1);
    EXPECT_EQ(directories[0].getUsableSpace(), 600);
    EXPECT_THAT(directories[0].getFreeSpace(), testing::AllOf(testing::Gt(0), testing::Lt(600)));
    EXPECT_EQ(directories[1], untyped) << "as it was named, behind the others";
    EXPECT_EQ(directories[2], server);
    manager().getDiskInfoList(disks);
    ASSERT_EQ(disks.size(), 1U);
    EXPECT_EQ(disks[0].getDiskName(), "disk" + (folder_ / ""));
}

TEST(RecordCentres, UseTheBackupDiskWhileNoOtherWorks) {
    const TempFolder folder;
    const std::string disk = folder / "disk", backup = folder / "backup";
    std::filesystem::create_directories(disk);
    std::filesystem::create_directories(backup);
    std::vector<RecordDirInfo> disks{directory(disk), directory(backup)};
    disks[1].setAttribute(4);
    TestPictures pictures(noonOfToday());
    const auto record = [&](CMSRecordCenter& centre, CMSRecorder& recorder) {
        EXPECT_EQ(centre.openRecord("gate", "10.0.0.5", 1, Group, -1, recorder), 0);
        for (int i = 0; i < 50; ++i) EXPECT_EQ(write(recorder, pictures.next()), 0);
    };
    {
        StateListener states;
        CMSRecordCenter centre;
        CMSRecorder recorder;
        setDisks(centre, disks);
        record(centre, recorder);
        states.await(0);
        const quenor::DiskFault fault(disk, quenor::DiskFault::Gone);
        for (int i = 0; i < 50; ++i) EXPECT_EQ(write(recorder, pictures.next()), 0);
        states.await(-8);
        states.await(0);
    }
    EXPECT_THAT(play(backup), testing::Contains(99));

    // The next time, all comes home.
    auto centre = std::make_unique<CMSRecordCenter>();
    CMSRecorder recorder;
    setDisks(*centre, disks);
    record(*centre, recorder);
    const auto holdsAny = [&] {
        const std::filesystem::recursive_directory_iterator all(backup + "/record/gate_10.0.0.5_1"), end;
        return std::any_of(all, end, [](const auto& entry) { return entry.path().extension() == ".ts"; });
    };
    await("all to come home", [&] { return !holdsAny(); });
    centre.reset();  // so that all is stored
    EXPECT_EQ(play(disk), range(0, 150));
}

TEST(RecordCentres, UseTheBackupDiskForACameraThatFindsNoRoom) {
    const TempFolder folder;
    const std::string disk = folder / "disk", backup = folder / "backup";
    std::filesystem::create_directories(disk);
    std::filesystem::create_directories(backup);
    std::vector<RecordDirInfo> disks{directory(disk), directory(backup)};
    disks[0].setUsableSpace(300);
    disks[1].setAttribute(4);
    {
        StateListener states;
        CMSRecordCenter centre;
        setDisks(centre, disks);
        CMSRecorder recorders[3];
        for (const int camera : {3, 2, 1}) {  // the first ones take all files
            CMSRecorder& recorder = recorders[camera - 1];
            ASSERT_EQ(centre.openRecord("gate", "10.0.0.5", camera, Group, 7, recorder), 0);
            TestPictures pictures(noonOfToday());
            for (int i = 0; i < 50; ++i) EXPECT_EQ(write(recorder, pictures.next()), 0);
            states.await(0);
        }
    }
    EXPECT_EQ(play(backup), range(0, 50));
}

TEST(RecordCentres, MayEndWithinAListener) {
    const TempFolder folder;
    auto centre = std::make_unique<CMSRecordCenter>();
    std::atomic<bool> isSent{false}, hasEnded{false};
    StateListener states;
    states.during = [&] {
        await("pictures", [&] { return isSent.load(); });
        centre.reset();
        hasEnded = true;
    };
    setDisks(*centre, {directory(folder / "")});
    CMSRecorder recorder;
    EXPECT_EQ(centre->openRecord("gate", "10.0.0.5", 1, Group, -1, recorder), 0);
    TestPictures pictures(quenor::Clock::localWall() / Second);
    for (int i = 0; i < 50; ++i) write(recorder, pictures.next());
    isSent = true;
    states.await(0);
    EXPECT_TRUE(hasEnded);
    EXPECT_EQ(play(folder / ""), range(0, 50));
}

/// A program that ends without a word loses nothing.
TEST(RecordCentres, StoreWhatCameWhenTheProgramEnds) {
    const TempFolder own;
    setenv("VEX_TEST_RECORDINGS", (own / "").c_str(), 0);  // the program that ends takes that of this one
    const std::string folder = getenv("VEX_TEST_RECORDINGS");
    const auto endInTheMiddle = [&] {
        StateListener states;
        static auto* const centre = new CMSRecordCenter;
        static auto* const recorder = new CMSRecorder;
        centre->setRecordDirInfoList({directory(folder)});
        centre->openRecord("gate", "10.0.0.5", 1, Group, -1, *recorder);
        TestPictures pictures(quenor::Clock::localWall() / Second);
        for (int i = 0; i < 50; ++i) write(*recorder, pictures.next());
        states.await(0);
        for (int i = 0; i < 50; ++i) write(*recorder, pictures.next());
        std::exit(0);
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process that has used nothing of the library yet
    EXPECT_EXIT(endInTheMiddle(), testing::ExitedWithCode(0), "");
    unsetenv("VEX_TEST_RECORDINGS");
    EXPECT_EQ(play(folder), range(0, 100));
}

/// While alarms come, and whoever listens takes part.
TEST(RecordCentres, BeginAndEndAThousandTimes) {
    const TempFolder folder;
    StateListener states;
    states.during = [] {
        manager().startAlarmRecord("gate", 1, 2, 7);
        manager().closeRecord({"gate", "10.0.0.5", 2});
    };
    std::atomic<bool> stops{false};
    std::thread alarms([&] {
        while (!stops) {
            manager().startAlarmRecord("gate", 1, 2, 7);
            manager().stopAlarmRecord("gate", 1, 2, 7);
            std::vector<RecordState> list;
            manager().getRecordStateList(list);
            quenor::Clock::sleep(1000);
        }
    });
    TestPictures pictures(quenor::Clock::localWall() / Second);
    for (int i = 0; i < 1000; ++i) {
        CMSRecordCenter centre;
        CMSRecorder one, two;
        if (i % 50 == 0) centre.setRecordDirInfoList({directory(folder / "")});
        EXPECT_EQ(centre.openRecord("gate", "10.0.0.5", 1, Group, -1, one), 0);
        EXPECT_EQ(centre.openRecord("gate", "10.0.0.5", 2, Group, -1, two), 0);
        for (int picture = 0; picture < 30; ++picture) {
            const AVData& next = pictures.next();
            write(one, next);
            write(two, next);
        }
        if (i % 3 == 0) centre.closeRecord("gate", "10.0.0.5", 1);
    }
    stops = true;
    alarms.join();
    EXPECT_EQ(manager().getRecordServiceState(), 0);
    std::vector<RecordState> list;
    manager().getRecordStateList(list);
    EXPECT_TRUE(list.empty());
}

}  // namespace
