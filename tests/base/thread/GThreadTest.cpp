#include "base/thread/GThread.h"

#include <gmock/gmock.h>

#include <atomic>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "base/Settings.h"
#include "base/thread/Singlton.h"
#include "base/thread/SystemRunningFlag.h"
#include "base/thread/WorkerReports.h"
#include "platform/Clock.h"
#include "tests/Await.h"
#include "tests/RefusedMemory.h"
#include "tests/TempFolder.h"
#include "tests/base/log/DebugLines.h"

namespace quenor {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

void waitForEnd(const GThread& thread) {
    await("the end of a thread", [&thread] { return !thread.isRunning(); });
}

class GThreadTest : public testing::Test {
protected:
    GThreadTest() { Settings::instance().programFolder = folder_ / ""; }
    ~GThreadTest() override { Settings::instance().programFolder.clear(); }

    std::string log(const std::string& name = "ThreadException.log") const {
        std::ostringstream text;
        text << std::ifstream(folder_ / name).rdbuf();
        return text.str();
    }

private:
    TempFolder folder_;
};

struct Service {
    int run() {
        ++runs;
        return 0;
    }
    int setUp() {
        ids.push_back(Thread::currentId());
        return 0;
    }
    int tearDown() {
        ids.push_back(-Thread::currentId());
        return 0;
    }
    std::atomic<int> runs = 0;
    std::vector<int> ids;
};

TEST_F(GThreadTest, RunsAServiceAgainAndAgainBetweenSetupAndTeardown) {
    Service service;
    GThread thread({&Service::run, &service}, "service", {&Service::setUp, &service}, {&Service::tearDown, &service});
    EXPECT_TRUE(thread.stop());
    EXPECT_TRUE(service.ids.empty());

    const int self = Thread::currentId();
    for (int round = 0; round < 2; ++round) {
        service.runs = 0;
        EXPECT_TRUE(thread.start());
        EXPECT_TRUE(thread.start());
        await("three turns", [&service] { return service.runs > 2; });
        EXPECT_TRUE(thread.stop());
        EXPECT_TRUE(thread.stop());
        EXPECT_EQ(thread.getBodyCallCount(), service.runs);
    }
    EXPECT_EQ(service.ids, (std::vector{self, -self, self, -self}));
}

TEST_F(GThreadTest, EndsAfterItsRunCountOrAResult) {
    std::atomic<int> result = 0;
    GThread thread([&result] { return result.load(); }, "counted");
    thread.setRunCount(3);
    thread.start();
    waitForEnd(thread);
    EXPECT_EQ(thread.getBodyCallCount(), 3);

    result = 5;
    const DebugLines lines;
    thread.start();
    waitForEnd(thread);
    EXPECT_EQ(thread.getBodyCallCount(), 1);
    EXPECT_EQ(thread.getResult(), 5);
    EXPECT_THAT(lines.get(), HasSubstr("thread(counted)failed,ready to stop,m_Result = 5 "));
    EXPECT_THAT(lines.get(), HasSubstr("),result = (5) "));
}

TEST_F(GThreadTest, AnExceptionEndsItsOwnWorkerOnly) {
    std::atomic<int> turns = 0;
    GThread healthy([&turns] { return ++turns, 0; }, "healthy");
    healthy.start();
    GThread failing([]() -> int { throw std::runtime_error("broken"); }, "failing");
    GThread strange([]() -> int { throw 1; }, "strange");
    for (GThread* thread : {&failing, &strange}) {
        EXPECT_TRUE(thread->start());
        waitForEnd(*thread);
    }
    const int before = turns;
    await("another turn", [&] { return turns > before; });
    EXPECT_TRUE(getSystemRunningFlag());
    EXPECT_THAT(log(), HasSubstr(",[ThreadException] thread(failing," + std::to_string(failing.getThreadId()) +
                                 ") running exception,message[broken]\n"));
    EXPECT_THAT(log(), EndsWith(") running exception,message[unknown exception]\n"));
    EXPECT_TRUE(failing.start());
}

TEST_F(GThreadTest, StepsThatFailAreLogged) {
    struct Case {
        function<int> step;
        const char* inSetup;
        const char* inTeardown;
    };
    const Case cases[] = {
        {[] { return 7; }, ") setup failed. result= 7\n", ") teardown failed,result=7\n"},
        {[]() -> int { throw std::runtime_error("x"); }, ") setup exception,massage[x]\n",
         ") teardown exception,massage[x]\n"},
    };
    std::atomic<int> runs = 0;
    const function<int> body = [&runs] { return ++runs, 0; };
    for (const Case& failing : cases) {
        int teardowns = 0;
        GThread first(body, "first", failing.step, [&teardowns] { return ++teardowns, 0; });
        EXPECT_FALSE(first.start());
        EXPECT_THAT(log(), EndsWith(failing.inSetup));
        EXPECT_TRUE(first.stop());
        EXPECT_EQ(teardowns, 1);
        EXPECT_EQ(runs, 0);

        GThread last(body, "last", gthreadNullStep, failing.step);
        EXPECT_TRUE(last.start());
        EXPECT_FALSE(last.stop());
        EXPECT_THAT(log(), EndsWith(failing.inTeardown));
        runs = 0;
    }
}

TEST_F(GThreadTest, IdleTurnsTakeASecondAndEndAtOnceWhenStopped) {
    ClockShift clock;
    std::atomic<int> runs = 0;
    GThread thread([&runs] { return ++runs, 0; }, "idle");
    thread.setIdleTurns(3600);
    thread.start();
    await("the first turn", [&runs] { return runs == 1; });
    thread.stop();
    EXPECT_EQ(runs, 1);

    thread.setIdleTurns(1);
    thread.start();
    await("a turn each second", [&] {
        clock.advance(1'000'000);
        return runs >= 4;
    });
    const std::int64_t begin = Clock::steady();
    for (int i = 0; i < 30; ++i) {
        const int before = runs;
        thread.start();
        await("another turn", [&] { return runs > before; });
        thread.stop();
    }
    EXPECT_LT(Clock::steady() - begin, 15'000'000) << "no turn was waited for";
}

TEST_F(GThreadTest, TheRunFlagEndsAllWorkersAndCanBeSetAgain) {
    const function<int> body = [] { return 0; };
    GThread one(body, "one");
    GThread two(body, "two");
    one.start();
    two.start();
    setSystemRunningFlag(false, "test");
    waitForEnd(one);
    waitForEnd(two);
    EXPECT_THAT(log("system_log/Reboot.log"), EndsWith(",[SystemStop] test\n"));

    setSystemRunningFlag(true, "test");
    one.start();
    Clock::sleep(10'000);
    EXPECT_TRUE(one.isRunning());
}

TEST_F(GThreadTest, DestroyingARunningOneIsReported) {
    int teardowns = 0;
    std::string name;
    {
        const SafePointer<GThread> thread(
            new GThread([] { return 0; }, "forgotten", gthreadNullStep, [&teardowns] { return ++teardowns, 0; }));
        thread->start();
        name = "force stop thread(forgotten," + std::to_string(thread->getThreadId()) + ")\n";
    }
    EXPECT_EQ(teardowns, 1);
    EXPECT_THAT(log(), EndsWith(",[ThreadException] " + name));
}

TEST_F(GThreadTest, RunsAndEndsWhicheverMemoryIsRefused) {
    bool wasRefused = true;
    for (long after = 0; wasRefused; ++after) {
        std::atomic<int> calls{0};
        auto thread = std::make_unique<GThread>([&calls] { return ++calls, 0; }, "a name that takes memory");
        const RefusedMemory refused(after);
        if (thread->start()) await("a call", [&calls] { return calls > 0; });
        thread.reset();
        wasRefused = refused.hasHappened();
    }
}

TEST_F(GThreadTest, EachKindOfReportHasItsLog) {
    writeThreadException("a");
    writeHeartbeatError("b");
    writeThreadCostTime("c");
    EXPECT_THAT(log(), EndsWith(",[ThreadException] a\n"));
    EXPECT_THAT(log("ThreadHeartBeatError.log"), EndsWith(",[heartbeatError] b\n"));
    EXPECT_THAT(log("ThreadCostTime.log"), EndsWith(",[ThreadCostTime] c\n"));
}

struct Keeper : Singlton<Keeper> {
    GThread thread{[] { return 0; }, "last"};
};

TEST(GThreadAtExit, AWorkerMayRunUntilTheProcessEnds) {
    Keeper& keeper = *Keeper::getInstance();  // made before the settings, so it goes after whatever else goes then
    const TempFolder folder;
    Settings::instance().programFolder = folder / "";
    const auto end = [&keeper] {
        keeper.thread.start();
        std::exit(0);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
    EXPECT_TRUE(std::filesystem::exists(folder / "ThreadException.log"));
    Settings::instance().programFolder.clear();
}

TEST_F(GThreadTest, RebootRunsNothingThatTheSettingsDoNotName) {
    const TempFolder folder;
    const std::string command = "touch " + (folder / "rebooted");
    setRebootCommand(command);
    reboot("first");
    EXPECT_FALSE(std::filesystem::exists(folder / "rebooted"));
    Settings::instance().systemCommands = {command + " &"};
    reboot("second");
    await("the command", [&folder] { return std::filesystem::exists(folder / "rebooted"); });
    Settings::instance().systemCommands.clear();
    restart("third");
    EXPECT_THAT(log("system_log/Reboot.log"), testing::ContainsRegex("first\n.*second\n.*,.Restart. third\n"));
}

class Answer : public QNThread {
public:
    ~Answer() override { stop(); }
    int run() override {
        while (!mayEnd) Clock::sleep(1000);
        return 7;
    }
    std::atomic<bool> mayEnd = false;
};

TEST(QNThread, StartsOnceAndKeepsItsResult) {
    Answer thread;
    EXPECT_EQ(thread.stop(), -4);
    EXPECT_EQ(thread.lockedStart(), 0);
    EXPECT_GT(thread.getThreadId(), 0);
    EXPECT_EQ(thread.lockedStart(), -5);
    EXPECT_EQ(thread.getResult(), 0);
    thread.mayEnd = true;
    EXPECT_EQ(thread.stop(), -4);
    EXPECT_EQ(thread.getResult(), 7);
    EXPECT_EQ(thread.lockedStart(), 0);
    await("the end of a thread", [&thread] { return !thread.isRunning(); });
    EXPECT_EQ(thread.lockedStart(), 0);
}

}  // namespace
}  // namespace quenor
