#include "vexcore/CMSRecordCenterV2.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <mutex>
#include <optional>
#include <sstream>

#include "base/Settings.h"
#include "platform/Clock.h"
#include "tests/Await.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/Clip.h"
#include "tests/vexcore/live/MessageLog.h"
#include "vexcore/CMSRecordRetriever.h"
#include "vexcore/CMSRecordSearcher.h"
#include "vexcore/EncoderType.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/IRecordStateListener.h"
#include "vexcore/RecordPolicyManager.h"
#include "vexcore/RecordRetriever.h"

using namespace vexcore;

namespace {

std::uint32_t now() { return std::uint32_t(quenor::Clock::localWall() / 1'000'000); }

void awaitTime(std::uint32_t time) {
    while (now() < time) quenor::Clock::sleep(10'000);
}

RecordDirInfo directory(const std::string& path) {
    RecordDirInfo info;
    info.setDiskType(1);
    info.setDiskName(path.c_str());
    info.setEnableFlag(true);
    info.setUsableSpace(600);
    return info;
}

/// Pictures that follow one another in the clip.
struct Stretch {
    int first = 0, count = 0;
};

/// Finds the pictures of a recording in what the camera shows.
std::vector<Stretch> stretchesOf(const std::vector<std::string>& recorded, const std::vector<std::string>& shown) {
    std::vector<Stretch> stretches;
    for (const std::string& picture : recorded) {
        const int number = int(std::find(shown.begin(), shown.end(), picture) - shown.begin());
        EXPECT_LT(number, int(shown.size())) << "the camera didn't send this one";
        if (stretches.empty() || stretches.back().first + stretches.back().count != number)
            stretches.push_back({number, 0});
        ++stretches.back().count;
    }
    return stretches;
}

std::vector<Stretch> play(const RecordInfo& wanted, const Clip& shown) {
    const TempFolder folder;
    CMSRecordRetriever retriever;
    EXPECT_EQ(retriever.open(wanted), 0);
    std::ofstream file(folder / "played.ts", std::ios::binary);
    char piece[10'000];
    for (int count; (count = retriever.read(piece, sizeof piece)) > 0;) file.write(piece, count);
    file.close();
    return stretchesOf(Clip::picturesOf(folder / "played.ts"), Clip::picturesOf(shown.path()));
}

/// Three seconds by a schedule, and alarms of type 1/2 with the ten seconds before and five behind them.
RecordPolicy policyFrom(std::uint32_t planned) {
    ScheduleTimeParam times;
    times.setScheduleTimeSegmentList({{planned, planned + 3}});
    ScheduleRecordPolicy plan;
    plan.setScheduleRecordOpenState(true);
    plan.setScheduleRecordType(2);
    plan.setScheduleTimeParam(times);
    AlarmEvent event;
    event.setMajorAlarmType(1);
    event.setAlarmType(2);
    AlarmRecordPolicy alarms;
    alarms.setAlarmRecordOpenState(true);
    alarms.setAlarmRecordTime(10, 5);
    alarms.addAlarmEvent(event);
    RecordPolicy policy;
    policy.setScheduleRecordPolicy(plan);
    policy.setAlarmRecordPolicy(alarms);
    return policy;
}

std::vector<RecordTimeSegment> findSegments(const RecordDirInfo& disk) {
    CMSRecordSearcher searcher;
    searcher.setRecordDirInfoList({disk});
    RecordQueryCondition condition;
    condition.setRecordQueryTimePrecision(6);  // connecting again may take some of these
    std::vector<RecordQueryResult> results;
    EXPECT_EQ(searcher.query(condition, results), 0);
    return results.size() == 1 ? results[0].getRecordTimeSegment() : std::vector<RecordTimeSegment>();
}

}  // namespace

/// Notes each state but "not recorded", which comes and goes with the schedule.
struct States : IRecordStateListener {
    int onRecordState(const char*, int, int state) override {
        const std::lock_guard guard(mutex);
        if (state != -2) heard.push_back(state);
        return 0;
    }
    bool has(int state) {
        const std::lock_guard guard(mutex);
        return std::find(heard.begin(), heard.end(), state) != heard.end();
    }
    std::mutex mutex;
    std::vector<int> heard;
};

/// A camera that is recorded by a schedule, then for an alarm, during which its connection breaks. The times are those
/// of its own clock, which may fall behind ours by a second or two on a busy computer.
TEST(CMSRecordCenterV2, RecordsEachSecondThatShouldBeThere) {
    constexpr int Rate = 25;
    const Clip clip(30 * Rate);
    const OlderDevice device({"--clip", clip.path()});
    device.tell("media delay=40");

    const TempFolder folder;
    std::optional<CMSRecordCenterV2> recorder(std::in_place);
    CMSRecordCenterV2& centre = *recorder;
    RecordPolicyManager& manager = *RecordPolicyManager::getInstance();
    States states;
    manager.setRecordStateCallback(&states);
    ASSERT_TRUE(centre.setRecordDirInfoList({directory(folder / "")}));
    const RecordInfo camera("SIM-0001", "127.0.0.1", 1);
    const std::uint32_t planned = now() + 2;
    ASSERT_EQ(centre.openRecord(device.account(), 1, 1, 1, -1), 0);
    ASSERT_EQ(manager.setRecordPolicy(camera, policyFrom(planned)), 0);

    awaitTime(planned + 20);
    const std::uint32_t alarmed = now();
    manager.startAlarmRecord("SIM-0001", 1, 2, 0);
    awaitTime(alarmed + 2);
    device.tell("restart");
    awaitTime(alarmed + 3);
    manager.stopAlarmRecord("SIM-0001", 1, 2, 0);
    awaitTime(alarmed + 10);
    EXPECT_FALSE(manager.isRecording(camera));
    recorder.reset();
    manager.setRecordStateCallback(nullptr);
    EXPECT_THAT(states.heard, testing::Contains(testing::Lt(-100))) << "the connection broke";
    EXPECT_EQ(states.heard.back(), 0);

    const std::vector<RecordTimeSegment> segments = findSegments(directory(folder / ""));
    ASSERT_EQ(segments.size(), 2U);
    EXPECT_LE(segments[0].getRecordBeginTime(), planned);
    EXPECT_GE(segments[0].getRecordEndTime(), planned + 3 - 1);
    EXPECT_LE(segments[1].getRecordBeginTime(), alarmed - 10);
    EXPECT_GE(segments[1].getRecordEndTime(), alarmed + 3 + 5 - 2);
    EXPECT_TRUE(segments[1].getRecordAlarmFlag());

    RecordInfo wanted = camera;
    wanted.setRecordBeginTime(planned - 10);
    const auto stretches = play(wanted, clip);
    ASSERT_EQ(stretches.size(), 3U) << "no picture is missing but between them";
    constexpr int Least = Rate / 2;  // in a second, from a camera on a busy computer
    EXPECT_GE(stretches[0].count, 3 * Least);
    EXPECT_GE(stretches[1].count, 11 * Least);
    EXPECT_EQ(stretches[2].first, 0) << "the camera began anew";
    EXPECT_GE(stretches[2].count, 4 * Least);
}

TEST(CMSRecordCenterV2, RecordsH265) {
    const Clip clip(30 * 25, "320x180", Clip::Coding::H265);
    const OlderDevice device({"--clip", clip.path()});
    device.tell("media delay=40");
    const TempFolder folder;
    const std::vector<RecordDirInfo> disks{directory(folder / "")};
    CMSRecordSearcher searcher;
    std::vector<RecordTimeSegment> found;
    {
        CMSRecordCenterV2 centre;
        ASSERT_TRUE(centre.setRecordDirInfoList(disks));
        searcher.setRecordDirInfoList(disks);
        ASSERT_EQ(centre.openRecord(device.account(), 1, 1, 1, -1), 0);
        const auto isLong = [&] {
            return !found.empty() && found[0].getRecordEndTime() - found[0].getRecordBeginTime() >= 5;
        };
        await("five seconds of it", [&] {
            quenor::Clock::sleep(100'000);
            std::vector<RecordQueryResult> results;
            if (searcher.query({}, results) == 0 && !results.empty()) found = results[0].getRecordTimeSegment();
            return isLong();
        });
    }
    ASSERT_FALSE(found.empty());
    EXPECT_EQ(found[0].getVideoEncoderType(), EncoderType::H265);

    RecordInfo wanted("SIM-0001", "127.0.0.1", 1);
    wanted.setRecordBeginTime(found[0].getRecordBeginTime() + 1);
    wanted.setRecordEndTime(found[0].getRecordBeginTime() + 3);
    const auto stretches = play(wanted, clip);
    ASSERT_EQ(stretches.size(), 1U) << "no picture is missing";
    EXPECT_GT(stretches[0].first, 0);
    EXPECT_GE(stretches[0].count, 25);
}

/// Keeps by which names devices call themselves.
struct OtherDevices : IAlarmListenerEx {
    int onAlarm(const AlarmInfoEx& alarm) override {
        if (alarm.getMinorType() == RecorderAlarm::OtherDevice) names.add(alarm.getDescription());
        return 0;
    }
    Log<std::string> names;
};

TEST(CMSRecordCenterV2, RecordsARenamedDeviceAndTellsOnce) {
    const Clip clip;
    const OlderDevice device({"--clip", clip.path(), "--repeats", "100"});
    device.tell("media delay=20");
    const TempFolder folder;
    quenor::Settings::instance().logFolder = folder / "log";
    OtherDevices others;
    {
        CMSRecordCenterV2 centre;
        RecordPolicyManager::getInstance()->addRecordServiceListener(&others);
        ASSERT_EQ(centre.openRecord(testAccount(device.port(), "GATE"), 1, 1, 1, -1), 0);
        others.names.await(1);
        device.tell("break");
        device.awaitHeard("221", 2);
    }
    RecordPolicyManager::getInstance()->clearRecordServiceListeners();
    quenor::Settings::instance().logFolder.clear();
    EXPECT_EQ(others.names.await(1), std::vector<std::string>{"SIM-0001"});
    std::ostringstream log;
    log << std::ifstream(folder / "log/RecordService.log").rdbuf();
    EXPECT_THAT(log.str(), testing::HasSubstr("[GATE_1] the device answers as SIM-0001"));
}

/// Also when the camera was opened by a host's name.
TEST(CMSRecordCenterV2, LetsDeleteWhatItHasJustRecorded) {
    const Clip clip;
    const OlderDevice device({"--clip", clip.path(), "--repeats", "1000"});
    device.tell("media delay=20");
    DeviceInfoEx account = device.account();
    InetAddr address = account.getDeviceAddr();
    address.setIP("localhost");
    account.setDeviceAddr(address);
    RecordInfo camera("SIM-0001", "localhost", 1);
    camera.setRecordEndTime(UINT32_MAX);
    const TempFolder folder;
    const std::vector<RecordDirInfo> disks{directory(folder / "")};
    CMSRecordCenterV2 centre;
    ASSERT_TRUE(centre.setRecordDirInfoList(disks));
    RecordRetriever::setRecordDirList(disks);
    const auto find = [] {
        RecordQueryCondition condition;
        condition.setDeviceId("SIM-0001");
        condition.setDeviceIP("localhost");
        std::vector<RecordQueryResult> results;
        RecordRetriever::query(condition, results);
        return !results.empty() && !results[0].getRecordTimeSegment().empty();
    };
    for (const bool isWhole : {false, true}) {
        ASSERT_EQ(centre.openRecord(account, 1, 1, 1, -1), 0);
        await("a recording", find);
        EXPECT_FALSE(RecordRetriever::deleteRecord(camera)) << "it goes on";
        EXPECT_EQ(RecordRetriever::clearDeviceRecord("SIM-0001"), -739);
        centre.closeRecord("SIM-0001", "localhost", 1);
        EXPECT_TRUE(isWhole ? RecordRetriever::clearDeviceRecord("SIM-0001") == 0
                            : RecordRetriever::deleteRecord(camera));
        EXPECT_FALSE(find());
    }
}

TEST(CMSRecordCenterV2, AsksForSoundOnlyWhereThePolicyDoes) {
    const Clip clip;
    const OlderDevice device({"--clip", clip.path(), "--repeats", "1000"});
    device.tell("media delay=20");
    RecordPolicyManager& manager = *RecordPolicyManager::getInstance();
    States states;
    manager.setRecordStateCallback(&states);
    {
        CMSRecordCenterV2 centre;
        ASSERT_EQ(centre.openRecord(device.account(), 1, 1, 1, -1), 0);
        await("pictures for which there is no disk", [&] { return states.has(-8); });
        EXPECT_EQ(device.heard("321"), 0);
        RecordPolicy policy;
        policy.enableRecordAudio(true);
        ASSERT_EQ(manager.setRecordPolicy({"SIM-0001", "127.0.0.1", 1}, policy), 0);
        device.awaitHeard("321", 1);
        device.tell("break");
        device.awaitHeard("321", 2);
        policy.enableRecordAudio(false);
        ASSERT_EQ(manager.setRecordPolicy({"SIM-0001", "127.0.0.1", 1}, policy), 0);
        device.awaitHeard("322", 1);
    }
    manager.setRecordStateCallback(nullptr);
}

TEST(CMSRecordCenterV2, EndsManyRecordersOfSilentDevicesTogether) {
    constexpr int Cameras = 60;
    const Clip clip;
    const OlderDevice devices({"--count", std::to_string(Cameras), "--clip", clip.path(), "--repeats", "1000"});
    devices.tell("media delay=500");
    CMSRecordCenterV2 centre;
    for (int i = 0; i < Cameras; ++i) {
        const std::string id = "DOOR-" + std::to_string(i);
        ASSERT_EQ(centre.openRecord(testAccount(devices.port(i), id.c_str()), 1, 1, 1, -1), 0);
    }
    for (int i = 0; i < Cameras; ++i) {
        const std::string look = "look @" + std::to_string(i) + " done";
        await("each stream", [&] { return devices.tell(look).find("\"221\"") != std::string::npos; });
    }
    devices.tell("* silent");
    const std::int64_t begin = quenor::Clock::steady();
    centre.closeAllRecord();
    EXPECT_LT(quenor::Clock::steady() - begin, 45'000'000) << "one after another they take 54 seconds";
}

/// While the camera still sends, whether or not anybody closes anything, and however old the library is by then.
TEST(CMSRecordCenterV2, EndsWithTheProgram) {
    const Clip clip;
    const OlderDevice device({"--clip", clip.path(), "--repeats", "100"});
    const TempFolder folder;
    const auto recordAndEnd = [&](CMSRecordCenterV2& centre) {
        static States& states = *new States;  // heard until the recorder has ended
        RecordPolicyManager::getInstance()->setRecordStateCallback(&states);
        centre.setRecordDirInfoList({directory(folder / "")});
        centre.openRecord(device.account(), 1, 1, 1, -1);
        await("a recording", [] { return states.has(0); });
        std::exit(0);
    };
    const auto forgotten = [&] { recordAndEnd(*new CMSRecordCenterV2); };
    const auto global = [&] {
        static CMSRecordCenterV2 centre;
        recordAndEnd(centre);
    };
    const auto madeLater = [&] {
        static std::unique_ptr<CMSRecordCenterV2> centre;  // older than all that the library has, so it ends last
        centre = std::make_unique<CMSRecordCenterV2>();
        recordAndEnd(*centre);
    };
    device.tell("media delay=5");
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process that has used nothing of the library yet
    EXPECT_EXIT(forgotten(), testing::ExitedWithCode(0), "");
    EXPECT_EXIT(global(), testing::ExitedWithCode(0), "");
    EXPECT_EXIT(madeLater(), testing::ExitedWithCode(0), "");
}
