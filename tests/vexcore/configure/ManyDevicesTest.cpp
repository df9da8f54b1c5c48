/*
 * Checks how the library behaves with many devices and over many sessions. One program plays 200
 * devices; the first 50 are opened and then fall silent, while eight threads use the other 150,
 * which must not be held up. The second test opens and closes a session again and again and
 * compares open files, threads and heap memory before and after.
 */
#include <gtest/gtest.h>
#include <malloc.h>

#include <atomic>
#include <filesystem>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "tests/Await.h"
#include "tests/DeviceProgram.h"
#include "tests/vexcore/TestAccount.h"
#include "vexcore/NTPParam.h"
#include "vexcore/RemoteSystem.h"
#include "vexcore/session/SecuritySessionManager.h"

namespace vexcore {
namespace {

constexpr int devices = 200;
constexpr int silent = 50;  // the first ones
constexpr int workers = 8;

std::string idOf(int device) {
    // Counts from one and fills up with zeros: device 41 becomes SIM-0042. The number may have at
    // most four digits, or the subtraction below would wrap around.
    const std::string number = std::to_string(device + 1);
    return "SIM-" + std::string(4 - number.size(), '0') + number;
}

template <class Work>
void runWorkers(Work work) {
    std::vector<std::thread> threads;
    for (int worker = 0; worker < workers; ++worker) {
        threads.emplace_back([=] {
            // Each worker takes every eighth device, the first 50, 58, 66 and the last 57, 65, so
            // no two share one.
            for (int device = silent + worker; device < devices; device += workers) work(device);
        });
    }
    for (std::thread& thread : threads) thread.join();
}

TEST(ManyDevices, NobodyWaitsForAnothersSilence) {
    const DeviceProgram program({"--older", "--count", std::to_string(devices)});
    std::vector<std::unique_ptr<RemoteSystem>> systems;
    for (int i = 0; i < devices; ++i) {
        systems.push_back(std::make_unique<RemoteSystem>(testAccount(program.port(i), idOf(i).c_str())));
    }
    const auto open = [&](int device) { EXPECT_EQ(systems[device]->open(), 0); };
    runWorkers(open);
    for (int i = 0; i < silent; ++i) {
        // Opened before the device falls silent, as opening needs its answers. The long limit then
        // keeps the waiting call from ending by itself during the test.
        open(i);
        systems[i]->setTimeout(600'000);
        program.tell("@" + std::to_string(i) + " * silent");
    }

    std::atomic<int> ended = 0;
    std::vector<std::thread> waiting;
    for (int i = 0; i < silent; ++i) {
        // The index is copied because the loop goes on; the rest is referred to and lives until
        // the threads are joined.
        waiting.emplace_back([&, i] {
            NTPParam ntp;
            EXPECT_EQ(systems[i]->getNTPParam(1, ntp), -503);
            ++ended;
        });
    }
    const auto use = [&](int device) {
        NTPParam ntp;
        EXPECT_EQ(systems[device]->getNTPParam(1, ntp), 0);
        EXPECT_EQ(systems[device]->setNTPParam(1, ntp), 0);
    };
    runWorkers(use);
    SecuritySessionManager::getInstance()->keepAlive(0);
    for (int device = silent; device < devices; ++device) {  // each hears that it is still wanted
        await("a keep-alive", [&] {
            if (program.tell("look @" + std::to_string(device) + " done").find("\"17\"") != std::string::npos)
                return true;
            // Not heard yet, so the device is used once more before the next look, which also
            // shows that its session still works.
            use(device);
            return false;
        });
    }
    // Everyone else is done while all 50 calls still wait, so nobody was waiting behind them.
    EXPECT_EQ(ended, 0);
    // Closing from this thread ends the waiting calls with -503; without it the join would last
    // until their limit.
    for (int i = 0; i < silent; ++i) systems[i]->close();
    for (std::thread& thread : waiting) thread.join();
}

TEST(ManyDevices, OpeningAndClosingLeavesNothingBehind) {
    const DeviceProgram program({"--older"});
    const auto openAndClose = [&](int times) {
        for (int i = 0; i < times; ++i) {
            RemoteSystem system(testAccount(program.port()));
            ASSERT_EQ(system.open(), 0);
            NTPParam ntp;
            ASSERT_EQ(system.getNTPParam(1, ntp), 0);
        }
    };
    const auto count = [](const char* folder) {
        // The listing may hold a descriptor of its own, but it does so in both counts, so the
        // comparison stays fair.
        return std::distance(std::filesystem::directory_iterator(folder), std::filesystem::directory_iterator());
    };
    // Fifty rounds first, so that what is made once and kept is already part of the starting
    // values.
    openAndClose(50);
    const auto files = count("/proc/self/fd"), threads = count("/proc/self/task");
    const std::size_t memory = mallinfo2().uordblks;
    openAndClose(1000);
    EXPECT_EQ(count("/proc/self/fd"), files);
    EXPECT_LE(count("/proc/self/task"), threads + 1);  // the last goodbye may still be ending
    // Over 1000 rounds this allows 10 bytes a round, so even a small leak in each of them shows.
    EXPECT_LE(mallinfo2().uordblks, memory + 10'000);
}

}  // namespace
}  // namespace vexcore
