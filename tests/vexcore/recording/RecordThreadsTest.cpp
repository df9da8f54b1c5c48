#include "vexcore/recording/RecordThreads.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <condition_variable>
#include <set>
#include <thread>
#include <vector>

#include "platform/Clock.h"
#include "tests/Await.h"

using namespace vexcore;

namespace {

/// What the jobs of a test tell of their calls.
struct Calls {
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<int> jobs;
    std::set<std::thread::id> threads;
    int lastCalls = 0;

    void await(std::size_t count) {
        std::unique_lock guard(mutex);
        ::await("call " + std::to_string(count), changed, guard, [&] { return jobs.size() >= count; });
    }
};

class TestJob : public RecordJob {
public:
    TestJob(Calls& calls, int number, std::int64_t pause = 0) : calls_(calls), number_(number), pause_(pause) {}

protected:
    std::int64_t work(bool isLast) override {
        const std::lock_guard guard(calls_.mutex);
        calls_.jobs.push_back(number_);
        calls_.threads.insert(std::this_thread::get_id());
        calls_.lastCalls += isLast;
        calls_.changed.notify_all();
        return pause_ == 0 ? NotBeforeWoken : pause_ < 0 ? Done : quenor::Clock::steady() + pause_;
    }

private:
    Calls& calls_;
    const int number_;
    const std::int64_t pause_;
};

}  // namespace

TEST(RecordThreads, GiveEachThreadSoManyCameras) {
    Calls calls;
    {
        RecordThreads threads(2);
        std::vector<std::shared_ptr<TestJob>> jobs;
        for (int i = 0; i < 5; ++i) {
            jobs.push_back(std::make_shared<TestJob>(calls, i));
            threads.add(jobs.back());
        }
        calls.await(5);
        EXPECT_EQ(calls.threads.size(), 3);
        jobs[3]->wake();
        calls.await(6);
        EXPECT_EQ(calls.jobs.back(), 3);
    }
    EXPECT_EQ(calls.lastCalls, 5);
}

TEST(RecordThreads, TakeJobsWhileTheFormerOnesEnd) {
    Calls calls;
    RecordThreads threads;
    {
        struct LastJob : TestJob {
            LastJob(Calls& all, RecordThreads& others) : TestJob(all, 1), calls(all), threads(others) {}
            std::int64_t work(bool isLast) override {
                if (isLast) threads.add(std::make_shared<TestJob>(calls, 2));
                return TestJob::work(isLast);
            }
            Calls& calls;
            RecordThreads& threads;
        };
        threads.add(std::make_shared<LastJob>(calls, threads));
        RecordThreads ending;
        ending.takeAll(threads);
    }
    await("the later one", [&] {
        const std::lock_guard guard(calls.mutex);
        return std::find(calls.jobs.begin(), calls.jobs.end(), 2) != calls.jobs.end();
    });
    EXPECT_EQ(calls.lastCalls, 1);
}

TEST(RecordThreads, CallWhenItIsTimeAndForgetWhatIsDone) {
    quenor::ClockShift clock;
    Calls calls;
    {
        RecordThreads threads(9);
        threads.add(std::make_shared<TestJob>(calls, 1, 60'000'000));
        auto done = std::make_shared<TestJob>(calls, 2, -1);
        const std::weak_ptr<TestJob> kept = done;
        threads.add(std::exchange(done, nullptr));
        calls.await(2);
        clock.advance(60'000'000);
        calls.await(3);
        EXPECT_EQ(calls.jobs.back(), 1);
        EXPECT_TRUE(kept.expired());
    }
    EXPECT_EQ(calls.lastCalls, 1);
}
