#include "vexcore/recording/AVConsumerManager.h"

#include <gmock/gmock.h>

#include <condition_variable>

#include "tests/Await.h"
#include "tests/vexcore/recording/TestDisks.h"

using namespace vexcore;

namespace {

/// Notes what it is asked for.
class Cameras : public IDataResourceManager {
public:
    bool startCapture(const RecordInfo& camera, const DeviceBaseInfo& device, int streamId,
                      const std::shared_ptr<CMSRecorder>& recorder) override {
        EXPECT_STREQ(camera.getDeviceId(), "gate");
        EXPECT_EQ(recorder->consume(nullptr), 0);
        const bool isDone = note("capture " + std::string(device.getDeviceIP()) + "/" + std::to_string(streamId));
        if (onCapture) onCapture();
        return isDone;
    }
    int startVideo(const RecordInfo&) override { return note("video") ? 0 : -1; }
    bool stopVideo(const RecordInfo&) override { return note("no video"); }
    bool startAudio(const RecordInfo&) override { return note("audio"); }
    bool stopAudio(const RecordInfo&) override { return note("no audio"); }
    bool setAVRecorderParam(const RecordInfo&, int stream) override { return note("record " + std::to_string(stream)); }
    void openAlarmRecord(const RecordInfo&) override { note("alarms"); }
    void closeAlarmRecord(const RecordInfo&) override { note("no alarms"); }
    bool updateDeviceAddress(const RecordInfo&, const DeviceBaseInfo& device) override {
        return note(std::string("at ") + device.getDeviceIP());
    }
    void removeSource(const RecordInfo& camera) override { note("remove " + std::to_string(camera.getCameraId())); }
    void clearSources() override { note("clear"); }
    void release() override { note("release"); }
    int getSourceState(const RecordInfo&) override { return -105; }
    void setRecordServiceListenerManager(IAlarmListenerEx* listener) override { alarms = listener; }
    void setRecordStateListenerHandler(IRecordStateListener* listener) override { states = listener; }

    /// The next ones, when there are as many.
    void await(const std::vector<std::string>& expected) {
        std::unique_lock guard(mutex_);
        ::await(expected.back(), changed_, guard, [&] { return heard_.size() >= expected.size(); });
        EXPECT_EQ(std::exchange(heard_, {}), expected);
    }
    /// Once, what begins so.
    void fail(const std::string& what) {
        const std::lock_guard guard(mutex_);
        failing_ = what;
    }
    std::function<void()> onCapture;
    IAlarmListenerEx* alarms = nullptr;
    IRecordStateListener* states = nullptr;

private:
    bool note(const std::string& text) {
        const std::lock_guard guard(mutex_);
        heard_.push_back(text);
        changed_.notify_all();
        if (failing_.empty() || !text.starts_with(failing_)) return true;
        failing_.clear();
        return false;
    }
    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<std::string> heard_;
    std::string failing_;
};

class AVConsumerManagerTest : public testing::Test {
protected:
    AVConsumerManagerTest() {
        device_.setDeviceIP("10.0.0.5");
        event_.setAlarmId(7);
    }
    ~AVConsumerManagerTest() override {
        manager_.stop();
        present_.clear();
    }
    std::shared_ptr<RecordedCamera> add(int number) {
        const auto camera = std::make_shared<RecordedCamera>(disks_.addCamera(number), disks_.directories,
                                                             *disks_.threads, disks_, 1 << 20);
        const std::lock_guard guard(mutex_);
        present_.push_back(camera);
        return camera;
    }
    void remove(std::size_t count) {
        const std::lock_guard guard(mutex_);
        present_.erase(present_.begin(), present_.begin() + std::ptrdiff_t(count));
    }
    /// Records all the time, or when something happens.
    void setPolicy(RecordedCamera& camera, bool isPlanned, bool isForAlarms) {
        ScheduleRecordPolicy plan;
        plan.setScheduleRecordOpenState(isPlanned);
        AlarmRecordPolicy alarms;
        alarms.setAlarmRecordOpenState(isForAlarms);
        alarms.addAlarmEvent(event_);
        camera.update([&](RecordReasons& reasons) { reasons.setPolicy(plan, alarms); });
        manager_.wake();
    }

    TestDisks disks_{{}};
    std::mutex mutex_;
    AVConsumerManager::Cameras present_;
    DeviceBaseInfo device_;
    AlarmEvent event_;
    Cameras cameras_;
    AVConsumerManager manager_{[this] {
                                   const std::lock_guard guard(mutex_);
                                   return present_;
                               },
                               disks_};
};

}  // namespace

TEST_F(AVConsumerManagerTest, AsksForWhatIsWanted) {
    const auto camera = add(1);
    add(2);  // its frames come by themselves
    camera->demand(device_, 2);
    manager_.setDataResourceManager(&cameras_);
    cameras_.await({"capture 10.0.0.5/2"});
    setPolicy(*camera, false, true);
    cameras_.await({"alarms", "video"});
    camera->wantAudio(true);
    manager_.wake();
    cameras_.await({"audio"});
    camera->update([&](RecordReasons& reasons) { reasons.startAlarm(event_); });
    manager_.wake();
    cameras_.await({"record 2"});
    camera->wantAudio(false);
    manager_.wake();
    cameras_.await({"no audio"});
    camera->setAddress("10.0.0.6");
    manager_.wake();
    cameras_.await({"at 10.0.0.6"});
    setPolicy(*camera, false, false);
    cameras_.await({"no alarms", "no video"});
    setPolicy(*camera, true, false);
    cameras_.await({"video", "record 2"});
    remove(1);
    manager_.wake();
    cameras_.await({"no video", "remove 1"});

    const auto last = add(3);
    last->demand(device_, 1);
    setPolicy(*last, true, false);
    cameras_.await({"capture 10.0.0.5/1", "video", "record 1"});
    remove(2);
    manager_.release();
    cameras_.await({"no video", "remove 3", "clear", "release"});
}

TEST_F(AVConsumerManagerTest, TriesAgainWhatFailed) {
    const auto camera = add(1);
    camera->demand(device_, 1);
    setPolicy(*camera, true, false);
    cameras_.fail("capture");
    manager_.setDataResourceManager(&cameras_);
    cameras_.await({"capture 10.0.0.5/1", "capture 10.0.0.5/1", "video", "record 1"});
    manager_.setDataResourceManager(nullptr);
    cameras_.fail("video");
    manager_.setDataResourceManager(&cameras_);
    cameras_.await({"capture 10.0.0.5/1", "video", "video", "record 1"});
}

TEST_F(AVConsumerManagerTest, CallsNobodyWhoLeavesWithinACall) {
    const auto camera = add(1);
    camera->demand(device_, 1);
    setPolicy(*camera, true, false);
    Cameras next;
    cameras_.onCapture = [&] { manager_.setDataResourceManager(&next); };
    manager_.setDataResourceManager(&cameras_);
    next.await({"capture 10.0.0.5/1", "video", "record 1"});
    cameras_.await({"capture 10.0.0.5/1"});
    manager_.setDataResourceManager(nullptr);
}

TEST_F(AVConsumerManagerTest, HearsOfCamerasThatAreLost) {
    const auto camera = add(1);
    manager_.setDataResourceManager(&cameras_);
    EXPECT_EQ(manager_.getSourceState(*camera), 0) << "nobody asked it for this one";
    camera->demand(device_, 1);
    EXPECT_EQ(manager_.getSourceState(*camera), -105);
    cameras_.states->onRecordState("gate", 1, -101);
    EXPECT_EQ(camera->state(), -101);
    EXPECT_THAT(disks_.states(), testing::ElementsAre(-101));
    AlarmInfoEx alarm;
    alarm.setMinorType(9);
    cameras_.alarms->onAlarm(alarm);
    EXPECT_THAT(disks_.alarms(), testing::ElementsAre(9));
}
