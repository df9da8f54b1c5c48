#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <condition_variable>
#include <future>
#include <mutex>
#include <string>
#include <thread>

// How tests wait for what other threads and programs do. Whatever takes longer than half a minute never comes.

constexpr std::chrono::seconds LongestWait{30};

/// Whether it does.
template <class Condition>
bool comesTrue(Condition condition) {
    const auto end = std::chrono::steady_clock::now() + LongestWait;
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}

/// Ends the test.
[[noreturn]] inline void giveUp(const std::string& awaited) {
    const std::string text = "waited in vain for " + awaited;
    ADD_FAILURE() << text;  // at once, as threads of the test may keep it from ending
    throw testing::AssertionException({testing::TestPartResult::kFatalFailure, __FILE__, __LINE__, text.c_str()});
}

/// For a test that can't go on before, and fails otherwise.
template <class Condition>
void await(const std::string& awaited, Condition condition) {
    if (!comesTrue(condition)) giveUp(awaited);
}

/// The same where somebody notifies of each change.
template <class Condition>
void await(const std::string& awaited, std::condition_variable& changed, std::unique_lock<std::mutex>& lock,
           Condition condition) {
    if (!changed.wait_for(lock, LongestWait, condition)) giveUp(awaited);
}

/// The same for what is promised.
inline void await(const std::string& awaited, std::future<void> event) {
    if (event.wait_for(LongestWait) != std::future_status::ready) giveUp(awaited);
}
