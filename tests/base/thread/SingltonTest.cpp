#include "base/thread/Singlton.h"

#include <gmock/gmock.h>

#include <atomic>
#include <cstdlib>
#include <memory>
#include <string>

#include "base/thread/QNMutexChecker.h"
#include "base/thread/QNMutexIDAlloc.h"
#include "platform/Thread.h"
#include "tests/base/log/DebugLines.h"

namespace quenor {

class Shared : public Singlton<Shared> {};

namespace {

/// What is reported while four threads ask for the instance at once. The first call tells of its creation.
std::string askOnFourThreads() {
    const DebugLines lines;
    Shared* seen[4] = {};
    {
        Thread threads[4];
        for (int i = 0; i < 4; ++i) threads[i].start("asks", [&seen, i] { seen[i] = Shared::getInstance(); });
    }
    EXPECT_THAT(seen, testing::Each(Shared::getInstance()));
    return lines.get();
}

TEST(Singlton, ThreadsGetOneInstance) {
    static const std::string first = askOnFourThreads();
    EXPECT_THAT(first, testing::StartsWith("~~~~~~~~~~~~~~~~~~~~~~~~~~~create Instance(class quenor::Shared)\n"));
    EXPECT_THAT(first, testing::EndsWith("\n~~~~~~~~~~~~~~~~~~~~~~~~~~~add Instance(class quenor::Shared)\n"));
    EXPECT_EQ(askOnFourThreads(), "");
}

struct Member : ISinglton {
    Member(std::string& order, char name) : order_(order), name_(name) {}
    ~Member() override { order_ += name_; }
    std::string& order_;
    const char name_;
};

TEST(SingltonHolder, DeletesTheYoungestFirst) {
    std::string order;
    {
        SingltonHolder holder;
        for (const char name : {'A', 'B', 'C'}) holder.addInstance(std::make_unique<Member>(order, name));
    }
    EXPECT_EQ(order, "CBA");
}

/// Owns a worker that uses other singletons, also one that nobody has made yet, until it is told to end.
struct Worker : ISinglton {
    Worker(SingltonHolder& holder, const std::atomic<bool>& otherLives) {
        thread_.start("worker", [this, &holder, &otherLives] {
            ending_.wait(false);
            EXPECT_TRUE(otherLives);
            holder.addInstance(std::make_unique<ISinglton>());
        });
    }
    void endWork() override {
        ending_ = true;
        ending_.notify_all();
        thread_.join();
    }

private:
    std::atomic<bool> ending_ = false;
    Thread thread_;
};

struct Other : ISinglton {
    explicit Other(std::atomic<bool>& lives) : lives_(lives) { lives_ = true; }
    ~Other() override { lives_ = false; }
    std::atomic<bool>& lives_;
};

TEST(SingltonHolder, EndsAllWorkersBeforeItDeletesWhatTheyUse) {
    std::atomic<bool> otherLives = false;
    {
        SingltonHolder holder;
        holder.addInstance(std::make_unique<Worker>(holder, otherLives));
        holder.addInstance(std::make_unique<Other>(otherLives));
    }
    EXPECT_FALSE(otherLives);
}

/// Counts how often its work ended.
struct Lasting {
    ~Lasting() { std::_Exit(1); }
    void endWork() { ++ends; }
    int ends = 0;
};

TEST(LastingInstance, EndsItsWorkWithTheProcessAndStays) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process that has no singletons yet
    struct Late : Lasting {};
    const auto end = [] {
        std::atexit([] {  // the last to run
            std::_Exit(lastingInstance<Lasting>().ends == 1 && lastingInstance<Late>().ends == 1 ? 0 : 2);
        });
        EXPECT_EQ(lastingInstance<Lasting>().ends, 0);
        std::exit(3);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

TEST(QNMutexIDAlloc, HandsOutTheLowestFreeNumber) {
    QNMutexIDAlloc ids;
    for (int i = 0; i < 320; ++i) EXPECT_EQ(ids.allocate(), i);
    EXPECT_EQ(ids.allocate(), 320);
    ids.release(1);
    EXPECT_EQ(ids.allocate(), 1);
    EXPECT_EQ(ids.allocate(), 321);
}

TEST(QNMutexChecker, DoesNothingUnlessAProgramHangsOneIn) {
    EXPECT_EQ(getQNMutexChecker(), NullQNMutexChecker::getInstance());
    NullQNMutexChecker own;
    EXPECT_EQ(setQNMutexChecker(&own), &own);
    EXPECT_EQ(getQNMutexChecker(), &own);
    setQNMutexChecker(nullptr);
}

}  // namespace
}  // namespace quenor
