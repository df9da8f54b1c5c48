#include "vexcore/RemoteObject.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>
#include <memory>
#include <thread>
#include <utility>
#include <vector>

#include "base/Settings.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/session/Asker.h"
#include "vexcore/NetworkParam.h"
#include "vexcore/session/DeviceConnection.h"

namespace vexcore {
namespace {

class RemoteObjects : public testing::Test {
protected:
    DeviceInfoEx account() const { return program_.account(); }
    int heard(const std::string& command) const { return program_.heard(command); }

    const OlderDevice program_;
};

TEST_F(RemoteObjects, ShareOneLoginAndGiveItBack) {
    Asker first(account()), second(account());
    EXPECT_EQ(first.ask(), -503);
    EXPECT_EQ(first.open(), 0);
    EXPECT_EQ(first.open(), -505);
    EXPECT_EQ(second.open(), 0);
    EXPECT_EQ(first.ask() | second.ask(), 0);
    EXPECT_EQ(heard("2"), 1);
    first.close();
    EXPECT_EQ(heard("3"), 0);
    EXPECT_EQ(second.ask(), 0);
    second.close();
    EXPECT_TRUE(program_.isLeftAlone());
    EXPECT_EQ(heard("3"), 1);
}

TEST_F(RemoteObjects, TellWhyALoginFails) {
    DeviceInfoEx stranger = account();
    stranger.setPassword("other");
    Asker asker(stranger);
    EXPECT_LT(asker.open(), 0);
    EXPECT_EQ(asker.ask(), -503);
    EXPECT_EQ(Asker(account()).open(), 0);
}

TEST_F(RemoteObjects, CopiesUseTheConnectionUntilItsOwnerCloses) {
    Asker owner(account());
    ASSERT_EQ(owner.open(), 0);
    Asker copy(owner);
    EXPECT_EQ(copy.ask(), 0);
    copy.close();
    EXPECT_EQ(owner.ask(), 0);
    Asker other(owner);
    owner.close();
    EXPECT_EQ(other.ask(), -503);
    EXPECT_EQ(heard("2"), 1);
}

TEST_F(RemoteObjects, LeaveABorrowedConnectionAloneWhenTheyStopOpeningTheirOwn) {
    Asker owner(account());
    ASSERT_EQ(owner.open(), 0);
    for (const bool borrowsAgain : {false, true}) {
        const OlderDevice slow;
        slow.tell("2 cut");
        Asker other(slow.account());
        other.setTransfer(owner);
        std::thread opening([&] { EXPECT_EQ(other.open(), -503); });
        slow.awaitHeard("2", 1);
        if (borrowsAgain) {
            for (int i = 0; i < 3; ++i) other.setTransfer(owner);  // which closes it each time
        } else {
            other.close();
        }
        opening.join();
        EXPECT_EQ(owner.ask(), 0);
        EXPECT_EQ(other.ask(), borrowsAgain ? 0 : -503);
    }
}

TEST_F(RemoteObjects, ALateAnswerServesNobody) {
    Asker asker(account());
    ASSERT_EQ(asker.open(), 0);
    int port = 0;
    ASSERT_EQ(asker.ask(port), 0);
    program_.tell("401/80 delay=2500");
    asker.setTimeout(200);
    int untouched = 7;
    EXPECT_EQ(asker.ask(untouched), -213);
    EXPECT_EQ(untouched, 7);
    program_.tell("401/80");
    asker.setTimeout(20'000);
    int again = 0;
    EXPECT_EQ(asker.ask(again), 0);
    EXPECT_EQ(again, port);
}

TEST_F(RemoteObjects, LateAnswersArePassedOver) {
    Asker asker(account());
    ASSERT_EQ(asker.open(), 0);
    for (const char* rule : {"401/80 stale=2", "401/80 halt=12 pause=50"}) {
        program_.tell(rule);
        EXPECT_EQ(asker.ask(), 0) << rule;
    }
}

TEST_F(RemoteObjects, LeaveAConnectionOnWhichADeviceNeverStopsTalking) {
    Asker asker(account());
    ASSERT_EQ(asker.open(), 0);
    for (const bool closes : {false, true}) {
        program_.tell("401/80 endless");  // the answer, again and again
        EXPECT_EQ(asker.ask(), 0);
        program_.tell("401/80");  // which it hears when the connection is full
        if (closes) {
            asker.close();
        } else {
            EXPECT_EQ(asker.ask(), 0);
        }
    }
    EXPECT_TRUE(program_.isLeftAlone());
}

TEST_F(RemoteObjects, WrongAnswersFailAndLeaveNothingBehind) {
    Asker asker(account());
    ASSERT_EQ(asker.open(), 0);
    const std::pair<const char*, int> cases[] = {
        {"401/80 result=-505", -505},
        {"401/80 result=0", -501},
        {"401/80 setting=81", -401},
        {"401/80 number=7", -401},
        {"401/80 raw <Other />", -404},
        {"401/80 length=0x7fffffff", -231},
        {"401/80 inner=9999", -404},
        {"401/80 cut", -213},
        {"401/80 close", -212},
        {"401/80 packed", -236},
        {"401/80 result=0 answers=7", -501},
        {"401/80 stale endless", -213},
    };
    for (const auto& [rule, result] : cases) {
        program_.tell(rule);
        asker.setTimeout(result == -213 ? 300 : 20'000);
        EXPECT_EQ(asker.ask(), result) << rule;
        asker.setTimeout(20'000);
        program_.tell("401/80");
        EXPECT_EQ(asker.ask(), 0) << "after " << rule;
    }
}

TEST_F(RemoteObjects, PackLongCommandsIfTheProgramWantsIt) {
    struct Teller : Asker {
        using Asker::Asker;
        int tell(const std::vector<NetworkParam>& adapters) { return device().set(113, {}, adapters); }
    } teller(account());
    ASSERT_EQ(teller.open(), 0);
    const std::vector<NetworkParam> adapters(30);
    for (const bool packs : {false, true}) {
        quenor::Settings::instance().packCommands = packs;
        EXPECT_EQ(teller.tell(adapters), 0);
        EXPECT_EQ(teller.ask(), 0);
        EXPECT_EQ(heard("packed"), packs);
    }
    quenor::Settings::instance().packCommands = false;
    EXPECT_EQ(heard("401/113"), 2);
}

TEST_F(RemoteObjects, ClosingEndsWhatOthersWaitFor) {
    Asker asker(account());
    ASSERT_EQ(asker.open(), 0);
    program_.tell("401/80 cut");  // half an answer
    asker.setTimeout(60'000);
    int result = 0;
    std::thread waiting([&] { result = asker.ask(); });
    program_.awaitHeard("401/80", 1);
    asker.close();
    waiting.join();  // long before its time-out
    EXPECT_EQ(result, -503);
    program_.tell("401/80");
    EXPECT_EQ(asker.open(), 0);
    EXPECT_EQ(asker.ask(), 0);
}

TEST_F(RemoteObjects, SayWhyTheyCannotLogInAgain) {
    Asker first(account()), second(account());
    ASSERT_EQ(first.open() | second.open(), 0);
    program_.tell("2 result=-516");
    program_.tell("restart");
    EXPECT_EQ(first.ask(), -516);
    program_.tell("2");
    EXPECT_EQ(first.ask() | second.ask(), 0);
}

TEST_F(RemoteObjects, OpeningLogsInAnewAfterARestartOfTheDevice) {
    Asker first(account()), second(account());
    ASSERT_EQ(first.open() | second.open(), 0);
    program_.tell("restart");
    first.close();
    EXPECT_EQ(first.open(), 0);
    EXPECT_EQ(first.ask(), 0);
    EXPECT_EQ(second.ask(), 0);
}

std::unique_ptr<Asker> lastOne;

TEST_F(RemoteObjects, AnswerUntilTheVeryEndOfTheProcess) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process that has used nothing of the library yet
    const auto exitInTheMiddle = [this] {
        std::atexit([] { std::_Exit(lastOne->open() == -503 && lastOne->ask() == -503 ? 0 : 1); });  // the last to run
        lastOne = std::make_unique<Asker>(account());
        program_.tell("2 cut");
        std::thread([this] { Asker(account()).open(); }).detach();
        program_.awaitHeard("2", 1);
        std::exit(2);
    };
    EXPECT_EXIT(exitInTheMiddle(), testing::ExitedWithCode(0), "");
}

TEST_F(RemoteObjects, ManyThreadsOpenAndCloseAtOnce) {
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i) {
        threads.emplace_back([this] {
            for (int round = 0; round < 10; ++round) {
                Asker asker(account());
                EXPECT_EQ(asker.open(), 0);
                EXPECT_EQ(asker.ask(), 0);
            }
        });
    }
    for (std::thread& thread : threads) thread.join();
    EXPECT_TRUE(program_.isLeftAlone());
}

/// Tells whether the device that it names is the one that it talks to.
struct Named : Asker {
    using Asker::Asker;
    bool isRight() const {
        const auto used = connection();
        return !used || used->getPeer().port == getDeviceInfo().getDeviceAddr().getPORT();
    }
};

TEST_F(RemoteObjects, AreOpenedCopiedAndClosedByManyThreadsAtOnce) {
    const OlderDevice another;
    Named owner(another.account());
    ASSERT_EQ(owner.open(), 0);
    for (int round = 0; round < 20; ++round) {
        Named object(account());
        const std::function<void()> uses[] = {[&] { object.open(); }, [&] { object = owner; }, [&] { object.ask(); },
                                              [&] { object.close(); }};
        std::vector<std::thread> threads;
        for (int i = 0; i < 8; ++i) {
            threads.emplace_back([&, i] {
                for (int use = 0; use < 8; ++use) uses[(i + use * (i / 4 + 1)) % 4]();
            });
        }
        for (std::thread& thread : threads) thread.join();
        ASSERT_TRUE(object.isRight()) << round;
    }
    EXPECT_EQ(owner.ask(), 0);
    owner.close();
    EXPECT_TRUE(program_.isLeftAlone());
    EXPECT_TRUE(another.isLeftAlone());
}

}  // namespace
}  // namespace vexcore
