#include "vexcore/session/SecuritySession.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "platform/Clock.h"
#include "platform/NetSocket.h"
#include "platform/Process.h"
#include "tests/Await.h"
#include "tests/OwnNamespace.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/session/Asker.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/session/DeviceConnection.h"
#include "vexcore/session/Reconnector.h"
#include "vexcore/session/Refusals.h"
#include "vexcore/session/SecuritySessionManager.h"

namespace vexcore {
namespace {

TEST(KeptLogin, OutlivesBreaksAndRestartsForBusyAndIdleObjects) {
    const OlderDevice device;
    Asker busy(device.account()), idle(device.account());
    ASSERT_EQ(busy.open() | idle.open(), 0);
    for (const char* order : {"break", "restart", "break", "restart"}) {
        device.tell(order);
        EXPECT_EQ(busy.ask(), 0) << order;
        EXPECT_EQ(device.countLogins(), 1) << order;
    }
    EXPECT_EQ(idle.ask(), 0);
    EXPECT_EQ(device.heard("2"), 3) << "once, and after each restart";
}

TEST(KeptLogin, NeedsNoSecondOne) {
    const OlderDevice device({"--one-login"});
    Asker first(device.account()), second(device.account());
    ASSERT_EQ(first.open(), 0);
    device.tell("break");
    EXPECT_EQ(second.open(), 0);
    EXPECT_EQ(first.ask() | second.ask(), 0);
    for (int round = 0; round < 5; ++round) {  // who opens may meet the goodbye of who has just closed
        std::thread closing([&] { second.close(); });
        first.close();
        EXPECT_EQ(first.open(), 0);
        closing.join();
        EXPECT_EQ(second.open(), 0);
    }
}

/// Or whoever closes a stream that began with it couldn't say so any more.
TEST(KeptLogin, StaysTheSameWhereADeviceHasOneForEachAccount) {
    const OlderDevice device;
    Asker asker(device.account());
    ASSERT_EQ(asker.open(), 0);
    const auto session = SecuritySessionManager::getInstance()->join(device.account());
    const SecuritySession::Login login = session->getLogin();
    device.tell("2 session=" + std::to_string(login.sessionId));
    device.tell("401/80 result=-512");
    EXPECT_EQ(asker.ask(), -512);
    EXPECT_EQ(device.heard("2"), 2);
    EXPECT_TRUE(session->getLogin() == login);
    SecuritySessionManager::getInstance()->release(session);
}

TEST(KeptLogin, IsNotTakenForSomebodyElses) {
    const OlderDevice device;
    Asker first(device.account()), second(testAccount(device.port(), "OTHER"));
    ASSERT_EQ(first.open() | second.open(), 0);
    device.tell("restart");  // session ids begin anew: the second one gets what the first one had
    EXPECT_EQ(second.ask(), 0);
    EXPECT_EQ(first.ask(), 0);
    EXPECT_EQ(device.countLogins(), 2);
    second.close();
    EXPECT_EQ(first.ask(), 0);
}

TEST(KeptLogin, IsNotEndedByWhoHadItsIdAndCouldNotSayGoodbye) {
    /// Nobody answers over it, as the device restarts.
    struct Broken : CommandChannel {
        explicit Broken(std::function<void()> event) : happens(std::move(event)) {}
        int exchange(const std::string&, const AnswerTaker&, int) override {
            happens();
            return -212;
        }
        const std::function<void()> happens;
    };
    const OlderDevice device;
    SecuritySessionManager& logins = *SecuritySessionManager::getInstance();
    const auto leaving = logins.join(testAccount(device.port(), "OTHER"));
    const std::atomic<bool> isClosed{false};
    ASSERT_EQ(leaving->secure({isClosed, {}}, SecuritySession::Wish::ofApplication), 0);
    Asker staying(device.account());
    ASSERT_EQ(staying.open(), 0);
    Broken broken([&] {
        device.tell("restart");
        EXPECT_EQ(staying.ask(), 0);
    });
    leaving->logOut([] { return false; }, &broken);
    logins.release(leaving);
    await("the end of the login", [&] { return leaving->getState() == SecuritySession::State::gone; });
    EXPECT_EQ(device.countLogins(), 1);
}

/// The device had lost its power, and counts session ids anew.
TEST(KeptLogin, IsNotGivenUpForALateAnswerAboutTheOneBefore) {
    const OlderDevice device;
    Asker asker(device.account());
    ASSERT_EQ(asker.open(), 0);
    const auto session = SecuritySessionManager::getInstance()->join(device.account());
    device.tell("restart");
    device.tell("17 delay=1500 times=1");
    std::thread asking([&] { session->keepAlive(); });
    await("the question", [&] { return device.tell("look refused").find("\"17\"") != std::string::npos; });
    EXPECT_EQ(asker.ask(), 0);
    asking.join();
    EXPECT_EQ(asker.ask(), 0);
    EXPECT_EQ(device.countLogins(), 1);
    SecuritySessionManager::getInstance()->release(session);
}

TEST(KeptLogin, IsNotSharedByTheSameAddressBehindTwoRouters) {
    const OlderDevice here, there;
    const auto behindRouter = [](const OlderDevice& device) {
        DeviceInfoEx account = testAccount(30001);
        account.setRouterAddr("127.0.0.1");
        account.setRouterMappingControlPort(device.port());
        account.setRouterMappingEnableFlag(true);
        return account;
    };
    Asker first(behindRouter(here)), second(behindRouter(there));
    EXPECT_EQ(first.open() | second.open() | first.ask() | second.ask(), 0);
    EXPECT_EQ(here.countLogins() * 10 + there.countLogins(), 11);
}

TEST(KeptLogin, IsRenewedWhenCommandsAreRefusedForWantOfOne) {
    const OlderDevice device;
    Asker asker(device.account());
    ASSERT_EQ(asker.open(), 0);
    device.tell("401/80 result=-512 times=1");
    EXPECT_EQ(asker.ask(), 0);
    EXPECT_EQ(device.heard("2"), 1) << "the device knew the session id";

    device.tell("17 result=0");  // of every one it says that
    device.tell("restart");
    EXPECT_EQ(asker.ask(), 0);
    EXPECT_EQ(device.heard("2"), 2);

    device.tell("401/80 result=-512");  // the account has no right to it
    for (int times = 0; times < 5; ++times) EXPECT_EQ(asker.ask(), -512);
    device.tell("401/80");
    EXPECT_EQ(asker.ask(), 0);
    asker.close();
    EXPECT_TRUE(device.isLeftAlone());
}

TEST(KeptLogin, IsNotGivenUpForAnAnswerThatSaysNothingAboutIt) {
    for (const std::string answer : {"result=-401", "result=-506", "result=505", "result=-9 answers=22"}) {
        const OlderDevice device;
        device.tell("17 " + answer);
        Asker asker(device.account());
        ASSERT_EQ(asker.open(), 0);
        for (int times = 0; times < 3; ++times) {
            device.tell("break");
            EXPECT_EQ(asker.ask(), 0) << answer;
        }
        EXPECT_EQ(device.countLogins(), 1) << answer;
        device.tell("restart");
        EXPECT_EQ(asker.ask(), 0) << answer;
        EXPECT_EQ(device.heard("2"), 2) << answer;
    }
}

TEST(KeptLogin, StaysWhenManyObjectsLackARightAtOnce) {
    const OlderDevice device;
    for (int round = 0; round < 3; ++round) {
        std::vector<Asker> askers;
        for (int count = 0; count < 8; ++count) ASSERT_EQ(askers.emplace_back(device.account()).open(), 0);
        ASSERT_EQ(askers[0].ask(), 0);
        device.tell("401/80 result=-512");
        std::vector<std::thread> threads;
        for (Asker& asker : askers) threads.emplace_back([&] { EXPECT_EQ(asker.ask(), -512); });
        for (std::thread& thread : threads) thread.join();
        device.tell("401/80");
        EXPECT_EQ(askers[0].ask(), 0);
        askers.clear();
        EXPECT_TRUE(device.isLeftAlone());
    }
}

TEST(KeptLogin, IsOneAgainWhenANewOneHasHelped) {
    const OlderDevice device;
    Asker asker(device.account());
    ASSERT_EQ(asker.open(), 0);
    device.tell("401/80 result=-512 times=2");
    EXPECT_EQ(asker.ask(), 0);
    EXPECT_EQ(device.heard("2"), 2);
    device.awaitHeard("3", 1);
    EXPECT_EQ(device.countLogins(), 1);
    EXPECT_EQ(asker.ask(), 0);
}

TEST(KeptLogin, IsGivenBackByWhoClosesWhileANewOneIsTried) {
    const OlderDevice device;
    device.tell("401/80 result=-512 delay=100");
    Asker asker(device.account());
    ASSERT_EQ(asker.open(), 0);
    std::thread asking([&] { asker.ask(); });
    device.awaitHeard("2", 2);
    asker.close();
    asking.join();
    EXPECT_TRUE(device.isLeftAlone());
}

TEST(KeptLogin, TriesAnOldPasswordOnceForAllWhoLackARight) {
    const OlderDevice device;
    Asker first(device.account()), second(device.account());
    ASSERT_EQ(first.open() | second.open(), 0);
    device.tell("401/80 result=-512");
    device.tell("2 result=-508 times=1");
    EXPECT_EQ(first.ask(), -512);
    EXPECT_EQ(second.ask(), -512);
    EXPECT_EQ(device.heard("2"), 1) << "another try would count towards locking the account";
}

TEST(KeptLogin, IsTriedForWhoOpensWhateverWasRefusedBefore) {
    const OlderDevice device;
    Asker first(device.account()), second(device.account());
    ASSERT_EQ(first.open(), 0);
    device.tell("401/80 result=-512 times=3");
    device.tell("2 result=-508 times=1");
    EXPECT_EQ(first.ask(), -512);
    device.tell("401/80 close times=1");
    EXPECT_EQ(first.ask(), -212);
    device.tell("restart");
    EXPECT_EQ(second.open(), 0);
    EXPECT_EQ(first.ask() | second.ask(), 0);
}

/// The device never says that the connection has ended, and doesn't know it any more.
TEST(KeptLogin, OutlivesALossOfPower) {
    if (!quenor::isInNamespace("")) return;
    struct Idle : Asker {
        using Asker::Asker;
        int getSocket() { return connection()->getSocketHandle(); }
    };
    const OlderDevice device;
    Idle idle(device.account());
    ASSERT_EQ(idle.open(), 0);
    const int socket = idle.getSocket();
    quenor::setSocketOption(socket, quenor::SocketOption::keepAliveIdle, 1);
    quenor::setSocketOption(socket, quenor::SocketOption::keepAliveInterval, 1);
    ASSERT_EQ(quenor::runProgram("ip", {"link", "set", "lo", "down"}), 0);
    device.tell("restart");
    await("two unanswered probes", [&] { return quenor::countUnansweredProbes(socket) >= 2; });
    ASSERT_EQ(quenor::runProgram("ip", {"link", "set", "lo", "up"}), 0);
    EXPECT_EQ(idle.ask(), 0);
}

TEST(KeptLogin, IsReplacedOnADeviceThatNeverSaysWhetherItHolds) {
    const OlderDevice device;
    const auto session = SecuritySessionManager::getInstance()->join(device.account());
    const std::atomic<bool> isClosed{false};
    const SecuritySession::User user{isClosed, [] { return -213; }};
    const auto secure = [&] { return session->secure(user, SecuritySession::Wish::repeated); };
    EXPECT_EQ(secure(), 0);
    session->doubt();
    for (int times = 0; times < 5; ++times) EXPECT_EQ(secure(), -213);
    EXPECT_EQ(secure(), 0);
    session->doubt();
    EXPECT_EQ(secure(), -213) << "once is enough by now";
    EXPECT_EQ(secure(), 0);
    EXPECT_EQ(device.heard("2"), 3);
    SecuritySessionManager::getInstance()->release(session);
}

TEST(KeptLogin, DoesNothingTwice) {
    const OlderDevice device;
    Asker asker(device.account());
    ASSERT_EQ(asker.open(), 0);
    device.tell("401/80 close");
    EXPECT_EQ(asker.ask(), -212);
    EXPECT_EQ(device.heard("401/80"), 1);
}

TEST(KeptLogin, IsOnDevicesThatNumberTheirAnswersAsTheyLike) {
    for (const char* numbers : {"zero", "own"}) {
        const OlderDevice device({"--numbers", numbers});
        Asker asker(testAccount(device.port(), "FORMER-ID"));
        EXPECT_EQ(asker.open(), 0) << numbers;
        EXPECT_EQ(asker.ask(), 0) << numbers;
        device.tell("401/80 delay=2500 times=1");
        asker.setTimeout(100);
        EXPECT_EQ(asker.ask(), -213);
        asker.setTimeout(20'000);
        EXPECT_EQ(asker.ask(), 0);
    }
}

int refusedLogins(const OlderDevice& device) {
    const std::string refused = device.tell("look refused"), name = "\"2\": ";
    const std::size_t at = refused.find(name);
    return at == std::string::npos ? 0 : std::stoi(refused.substr(at + name.size()));
}

TEST(KeptLogin, IsAskedForOnceAMinuteByAllWhoConnectByThemselvesWithAnOldPassword) {
    const OlderDevice device;
    DeviceInfoEx account = device.account();
    account.setPassword("old");
    const auto open = [] { return 0; };
    quenor::ClockShift clock;
    constexpr std::int64_t second = 1'000'000;
    {
        Reconnector cameras[8];
        for (int times = 0; times < 3; ++times) {
            for (Reconnector& camera : cameras) EXPECT_EQ(camera.connect(account, open), -508);
        }
        EXPECT_EQ(refusedLogins(device), 1);
        clock.advance(20 * second);
        EXPECT_LE(cameras[7].pauseAfter(-508, 0), 40 * second) << "they try again together";
        EXPECT_EQ(cameras[7].connect(account, open), -508);
        EXPECT_EQ(refusedLogins(device), 1);
        EXPECT_EQ(Asker(account).open(), -508);
        EXPECT_EQ(refusedLogins(device), 2) << "the application itself may ask at any time";
    }
    Reconnector soon, later;
    EXPECT_EQ(soon.connect(account, open), -508);
    EXPECT_EQ(refusedLogins(device), 2) << "begun with the others, though these have given up";
    clock.advance(20 * second);
    EXPECT_EQ(later.connect(account, open), -508);
    EXPECT_EQ(refusedLogins(device), 3) << "begun by an application that knows of the refusal";
    EXPECT_EQ(later.connect(device.account(), open), 0);
}

TEST(KeptLogin, IsInDoubtOnceTheDeviceIgnoresAGoodbye) {
    const OlderDevice device;
    SecuritySessionManager& logins = *SecuritySessionManager::getInstance();
    const auto staying = logins.join(device.account()), session = logins.join(device.account());
    const std::atomic<bool> isClosed{false};
    ASSERT_EQ(session->secure({isClosed, {}}, SecuritySession::Wish::ofApplication), 0);
    device.tell("* silent");
    logins.release({session, buildCommand(223, {})});
    EXPECT_EQ(session->getState(), SecuritySession::State::inDoubt) << "or the next ones would wait a second each";
    device.tell("*");
    logins.release(staying);
    EXPECT_TRUE(device.isLeftAlone());
}

TEST(KeptLogin, IsGivenBackAtTheEndOfAProgramThatClosesNothing) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process that has used nothing of the library yet
    static const OlderDevice* left = nullptr;
    const OlderDevice device;
    const auto forget = [&] {
        left = &device;
        std::atexit([] { std::_Exit(left->isLeftAlone() ? 0 : 1); });  // the last to run
        auto* forgotten = new Asker(device.account());
        std::exit(forgotten->open() == 0 ? 2 : 3);
    };
    EXPECT_EXIT(forget(), testing::ExitedWithCode(0), "");
}

TEST(Refusals, TellWhenAnotherTryIsWorthIt) {
    constexpr std::int64_t second = 1'000'000, usual = 5 * second;
    for (const int silence : {-204, -212, -213}) EXPECT_EQ(pauseAfter(silence, 0, usual), usual);
    for (const int busy : {-511, -516, -517}) {
        const int seconds[] = {1, 2, 4, 8, 16, 30, 30};
        for (int times = 1; times <= 7; ++times) EXPECT_EQ(pauseAfter(busy, times, usual), seconds[times - 1] * second);
    }
    for (const int other : {-507, -508, -515, -512, -9}) EXPECT_EQ(pauseAfter(other, 1, usual), 60 * second);
}

}  // namespace
}  // namespace vexcore
