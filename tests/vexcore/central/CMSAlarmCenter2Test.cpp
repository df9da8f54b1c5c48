#include "vexcore/CMSAlarmCenter2.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <functional>
#include <memory>
#include <new>
#include <utility>

#include "tests/vexcore/central/AlarmPeers.h"
#include "vexcore/AlarmInfo.h"
#include "vexcore/AlarmInfoEx.h"
#include "vexcore/CMSService.h"

namespace vexcore {
namespace {

using testing::ElementsAre;
using Manner = AlarmPeers::Manner;

/// Keeps what the centre tells, by device.
class Log : public IAlarmCenterListener, public IAlarmCenter2MessageListener {
public:
    int onAlarm(const AlarmInfo& alarm) override {
        return add(alarm.getDeviceId(), alarm.getAlarmData().getAlarmCode());
    }
    int onAlarmEx(const AlarmInfoEx& alarm) override { return add(alarm.getDeviceId(), alarm.getMinorType()); }
    int onMessage(const char*, const char* deviceId, int code) override {
        const std::lock_guard guard(mutex_);
        states_[deviceId].push_back(code);
        changed_.notify_all();
        return 1;  // makes no difference
    }

    /// Called within each call for an alarm.
    std::function<void()> within = [] {};

    using Codes = std::map<std::string, std::vector<int>>;
    bool awaitAlarms(std::size_t count) {
        return await([=, this] { return count_ >= count; });
    }
    bool awaitStates(const std::string& device, std::size_t count) {
        return await([=, this] { return states_[device].size() >= count; });
    }
    Codes alarms() {
        const std::lock_guard guard(mutex_);
        return alarms_;
    }
    /// How many alarms were told before the first one of a device.
    std::size_t whenTold(const std::string& device) {
        const std::lock_guard guard(mutex_);
        return firstTold_[device];
    }
    std::vector<int> states(const std::string& device) {
        const std::lock_guard guard(mutex_);
        return states_[device];
    }

private:
    int add(const std::string& device, int code) {
        within();
        const std::lock_guard guard(mutex_);
        if (alarms_[device].empty()) firstTold_[device] = count_;
        alarms_[device].push_back(code);
        ++count_;
        changed_.notify_all();
        return 1;  // makes no difference
    }
    bool await(const std::function<bool()>& condition) {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, std::chrono::seconds(30), condition);
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    Codes alarms_, states_;
    std::map<std::string, std::size_t> firstTold_;
    std::size_t count_ = 0;
};

struct Centre : CMSAlarmCenter2 {
    Centre(const std::vector<DeviceInfoEx>& devices, Log& log) {
        setAlarmListener(&log);
        setMessageListener(&log);
        for (const DeviceInfoEx& device : devices) EXPECT_EQ(addDevice(device), 0);
    }
};

std::vector<int> upTo(int count) {
    std::vector<int> codes;
    for (int i = 0; i < count; ++i) codes.push_back(i);
    return codes;
}

TEST(CMSAlarmCenter2, TellsEachAlarmOfABurstOnceAndInOrder) {
    constexpr int devices = 50, each = 200;
    AlarmPeers peers(devices);
    Log log;
    Centre centre(peers.accounts(), log);
    Log::Codes sent;
    int answered = 0;
    for (int device = 0; device < devices; ++device) {  // they wait for the connection and come before its answer
        for (int code = 0; code < each;) {
            if (code % 7 == 0 && code + 3 <= each) {
                peers.send(device, AlarmPeers::alarms(device, {code, code + 1, code + 2}));
                code += 3;
            } else {
                peers.send(device, AlarmPeers::alarm(device, code++));
                ++answered;
            }
        }
        sent[AlarmPeers::idOf(device)] = upTo(each);
    }
    ASSERT_EQ(centre.open(), 0);
    EXPECT_EQ(centre.open(), -11);
    EXPECT_TRUE(log.awaitAlarms(devices * each));
    EXPECT_TRUE(peers.await(555, answered));
    centre.close();
    EXPECT_EQ(log.alarms(), sent);
    EXPECT_EQ(peers.count(555), answered);
    EXPECT_TRUE(peers.await(560, devices) && peers.await(3, devices));
    EXPECT_EQ(peers.countGoodbyes(), devices);
}

TEST(CMSAlarmCenter2, ConnectsAgainWhenADeviceReturns) {
    AlarmPeers peers(2);
    peers.set(1, Manner::absent);
    Log log;
    Centre centre(peers.accounts(), log);
    ASSERT_EQ(centre.open(), 0);
    ASSERT_TRUE(log.awaitStates("PEER-0", 1) && log.awaitStates("PEER-1", 1));
    peers.set(0, Manner::absent);
    ASSERT_TRUE(log.awaitStates("PEER-0", 2));
    peers.set(0, Manner::polite);
    peers.set(1, Manner::polite);
    peers.send(0, AlarmPeers::alarm(0, 1));
    peers.send(1, AlarmPeers::alarm(1, 1));
    EXPECT_TRUE(log.awaitAlarms(2));
    EXPECT_THAT(log.states("PEER-0"), ElementsAre(0, -212, 0));
    EXPECT_THAT(log.states("PEER-1"), ElementsAre(-204, 0));
}

TEST(CMSAlarmCenter2, HearsTheOthersWhileSomeAreSilentOrTalkNonsense) {
    constexpr int silent = 40, noisy = 41, polite = 42;
    AlarmPeers peers(43);
    for (int device = 0; device <= silent; ++device) peers.set(device, Manner::silent);
    Log log;
    Centre centre(peers.accounts(), log);
    peers.send(noisy, AlarmPeers::frame(551, "too short") + AlarmPeers::frame(554, "<AlarmInfoExList") +
                          AlarmPeers::frame(98, "unknown") + AlarmPeers::alarm(noisy, 1) + std::string(1000, 'x'));
    peers.send(polite, AlarmPeers::alarm(polite, 1));
    ASSERT_EQ(centre.open(), 0);
    ASSERT_TRUE(log.awaitAlarms(2));
    ASSERT_TRUE(log.awaitStates("PEER-41", 2));
    EXPECT_THAT(log.states("PEER-41"), ElementsAre(0, -231));
    EXPECT_THAT(log.states("PEER-42"), ElementsAre(0));
    EXPECT_EQ(log.alarms(), (Log::Codes{{"PEER-41", {1}}, {"PEER-42", {1}}}));
}

TEST(CMSAlarmCenter2, LeavesAlarmsWithTheDeviceWhileTheListenerIsBusy) {
    constexpr int sent = 40'000, limit = 10'000;
    AlarmPeers peers(1);
    Log log;
    std::mutex busy;
    log.within = [&] { const std::lock_guard guard(busy); };
    Centre centre(peers.accounts(), log);
    std::string burst;
    for (int code = 0; code < sent; ++code) burst += AlarmPeers::alarm(0, code);
    peers.send(0, burst);
    {
        const std::lock_guard guard(busy);
        ASSERT_EQ(centre.open(), 0);
        ASSERT_TRUE(peers.await(555, limit));
        EXPECT_LE(peers.count(555), limit + 1);
    }
    EXPECT_TRUE(log.awaitAlarms(sent));
    EXPECT_EQ(log.alarms()["PEER-0"], upTo(sent));
}

TEST(CMSAlarmCenter2, WhoeverSaysMuchWaitsAlone) {
    constexpr int noisy = 0, polite = 1, sent = 50'000;
    AlarmPeers peers(2);
    Log log;
    std::mutex busy;
    log.within = [&] { const std::lock_guard guard(busy); };
    Centre centre(peers.accounts(), log);
    ASSERT_EQ(centre.open(), 0);
    ASSERT_TRUE(log.awaitStates("PEER-0", 1) && log.awaitStates("PEER-1", 1));
    std::string list = "<AlarmInfoExList>";
    for (int i = 0; i < sent; ++i) list += "<AlarmInfoEx DeviceId=\"PEER-0\"/>";
    {
        const std::lock_guard guard(busy);
        peers.send(noisy, AlarmPeers::alarm(noisy, 1) + AlarmPeers::frame(554, list + "</AlarmInfoExList>"));
        ASSERT_TRUE(peers.await(555, 1));
        peers.send(polite, AlarmPeers::alarm(polite, 7));
        EXPECT_TRUE(peers.await(555, 2));
    }
    ASSERT_TRUE(log.awaitAlarms(sent + 2));
    EXPECT_LT(log.whenTold("PEER-1"), 20'000U);
    EXPECT_EQ(log.alarms()["PEER-0"].size(), sent + 1U);
}

TEST(CMSAlarmCenter2, LosesADeviceThatNeverEndsALongList) {
    constexpr int broken = 0, polite = 1;
    AlarmPeers peers(2);
    Log log;
    Centre centre(peers.accounts(), log);
    ASSERT_EQ(centre.open(), 0);
    ASSERT_TRUE(log.awaitStates("PEER-0", 1) && log.awaitStates("PEER-1", 1));
    peers.send(broken, AlarmPeers::frame(554, std::string(1 << 20, ' ')).substr(0, 500'000));
    peers.send(polite, AlarmPeers::alarm(polite, 7));
    EXPECT_TRUE(log.awaitAlarms(1));
    ASSERT_TRUE(log.awaitStates("PEER-0", 2));
    EXPECT_EQ(log.states("PEER-0")[1], -212);
    EXPECT_THAT(log.states("PEER-1"), ElementsAre(0));
}

TEST(CMSAlarmCenter2, TakesNoLongAnswersFromADeviceThatItDoesNotKnowYet) {
    constexpr int polite = 40;
    AlarmPeers peers(polite + 1);
    for (int device = 0; device < polite; ++device) peers.set(device, Manner::endless);
    Log log;
    Centre centre(peers.accounts(), log);
    peers.send(polite, AlarmPeers::alarm(polite, 1));
    ASSERT_EQ(centre.open(), 0);
    EXPECT_TRUE(log.awaitAlarms(1));
    ASSERT_TRUE(log.awaitStates("PEER-0", 1));
    EXPECT_THAT(log.states("PEER-0"), ElementsAre(-231)) << "at once, not after half an hour";
}

TEST(CMSAlarmCenter2, GoesOnAfterMemoryRanOut) {
    AlarmPeers peers(1);
    Log log;
    log.within = [isFirst = true]() mutable {
        if (std::exchange(isFirst, false)) throw std::bad_alloc();
    };
    Centre centre(peers.accounts(), log);
    ASSERT_EQ(centre.open(), 0);
    peers.send(0, AlarmPeers::alarm(0, 1) + AlarmPeers::alarm(0, 2));
    EXPECT_TRUE(log.awaitAlarms(1));
    EXPECT_THAT(log.alarms()["PEER-0"], ElementsAre(2));
}

TEST(CMSAlarmCenter2, NeedsADescriptorOnlyWhenItOpens) {
    rlimit usual{};
    getrlimit(RLIMIT_NOFILE, &usual);
    const rlimit few{100, usual.rlim_max};
    setrlimit(RLIMIT_NOFILE, &few);
    std::vector<int> taken;
    for (int file; (file = ::open("/dev/null", O_RDONLY)) >= 0;) taken.push_back(file);
    CMSAlarmCenter2 centre;
    CMSService service;
    EXPECT_EQ(centre.open(), -202);
    EXPECT_EQ(service.open(), -202);
    for (const int file : taken) ::close(file);
    EXPECT_EQ(centre.open(), 0);
    setrlimit(RLIMIT_NOFILE, &usual);
}

TEST(CMSAlarmCenter2, MayBeChangedAndEndedWithinACall) {
    AlarmPeers peers(2);
    Log log;
    auto centre = std::make_unique<Centre>(peers.accounts(), log);
    log.within = [&] {
        centre->removeDevice("PEER-0");
        centre->close();
        EXPECT_EQ(centre->open(), 0);
        centre->setAlarmListener(nullptr);
        centre.reset();
    };
    ASSERT_EQ(centre->open(), 0);
    peers.send(0, AlarmPeers::alarm(0, 1) + AlarmPeers::alarm(0, 2));
    EXPECT_TRUE(log.awaitAlarms(1));
    EXPECT_TRUE(peers.await(560, 1));
    EXPECT_EQ(log.alarms()["PEER-0"], std::vector<int>{1});
}

TEST(CMSAlarmCenter2, TellsALaterListenerHowTheDevicesAreDoing) {
    AlarmPeers peers(2);
    peers.set(1, Manner::absent);
    Log first, second;
    Centre centre(peers.accounts(), first);
    ASSERT_EQ(centre.open(), 0);
    ASSERT_TRUE(first.awaitStates("PEER-0", 1) && first.awaitStates("PEER-1", 1));
    centre.setMessageListener(&second);
    EXPECT_TRUE(second.awaitStates("PEER-0", 1) && second.awaitStates("PEER-1", 1));
    EXPECT_THAT(second.states("PEER-0"), ElementsAre(0));
    EXPECT_THAT(second.states("PEER-1"), ElementsAre(-204));
    centre.close();
}

TEST(CMSAlarmCenter2, SaysGoodbyeToARemovedDevice) {
    AlarmPeers peers(3);
    Log log;
    Centre centre(peers.accounts(), log);
    ASSERT_EQ(centre.open(), 0);
    for (const char* device : {"PEER-0", "PEER-1", "PEER-2"}) ASSERT_TRUE(log.awaitStates(device, 1));
    centre.removeDevice("PEER-1");
    EXPECT_TRUE(peers.await(560, 1));
    centre.removeAllDevices();
    EXPECT_TRUE(peers.await(560, 3));
    centre.addDevice(peers.account(1));
    EXPECT_TRUE(log.awaitStates("PEER-1", 2));
    EXPECT_THAT(log.states("PEER-1"), ElementsAre(0, 0));
}

}  // namespace
}  // namespace vexcore
