/*
 * Checks a time made of seconds and microseconds that stays at zero or above, and a timer that
 * builds on the clock. Negative input is turned into zero by the constructors but refused by the
 * setters. The clock is moved forward artificially, so long intervals are tested without waiting.
 */
#include "base/time/TimeValue.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/time/PerformanceTimer.h"
#include "platform/Clock.h"

namespace quenor {
namespace {

TEST(TimeValue, IsNeverNegative) {
    EXPECT_EQ(TimeValue(5, -3), TimeValue(5, 0));
    EXPECT_EQ(TimeValue(-1.5), TimeValue());
    EXPECT_EQ(TimeValue(std::nan("")), TimeValue());
    EXPECT_EQ(TimeValue(2.25), TimeValue(2, 250'000));
    // So large a number fits no integer; it must still end up as a late time and not wrap round to
    // an early one.
    EXPECT_GT(TimeValue(1e300), TimeValue(1e9));
    TimeValue time(3, 4);
    EXPECT_FALSE(time.setSeconds(-1));
    EXPECT_FALSE(time.setMicroSeconds(-1));
    EXPECT_EQ(time, TimeValue(3, 4));
}

TEST(TimeValue, AddsAndSubtractsWithCarry) {
    TimeValue time(1, 600'000);
    time += TimeValue(0, 700'000);
    EXPECT_EQ(time, TimeValue(2, 300'000));
    time -= TimeValue(1, 400'000);
    EXPECT_EQ(time, TimeValue(0, 900'000));
    // Subtracting more than there is changes nothing: 0.9 s stays 0.9 s and does not become zero.
    time -= TimeValue(2, 0);
    EXPECT_EQ(time, TimeValue(0, 900'000));
    EXPECT_GT(TimeValue(3, 5), TimeValue(2, 999'999));
}

TEST(TimeValue, ReadsNtpTimesOfBothEras) {
    // NTP counts from 1900, which is 2,208,988,800 seconds before 1970. The fraction 2^31 of 2^32
    // is half a second.
    EXPECT_EQ(TimeValue(NtpTime{3'913'056'000, 1u << 31}), TimeValue(1'704'067'200, 500'000));
    EXPECT_EQ(TimeValue(NtpTime{2'208'988'799, 0}), TimeValue());
    EXPECT_EQ(TimeValue(NtpTime{2'208'988'800, 0}), TimeValue());
    // The 32-bit counter starts again at 2^32, so zero means 4,294,967,296 - 2,208,988,800 =
    // 2,085,978,496.
    EXPECT_EQ(TimeValue(NtpTime{0, 0}), TimeValue(2'085'978'496, 0));  // 7 February 2036
}

TEST(TimeValue, IntervalsOutliveTheTickCounterOfOldSystems) {
    ClockShift clock;
    const TimeValue begin = TimeValue::now();
    // Milliseconds in 32 bits run over after about 49.7 days, so 50 days would show such a
    // counter.
    clock.advance(50ll * 24 * 3600 * 1'000'000);
    TimeValue passed = TimeValue::now();
    passed -= begin;
    EXPECT_EQ(passed.getSeconds(), 50 * 24 * 3600);
}

TEST(PerformanceTimer, PrintsWhatItMeasured) {
    ClockShift clock;
    PerformanceTimer timer;
    timer.start();
    clock.advance(5'000'000'000);
    timer.stop();
    EXPECT_GE(timer.getElapsed(), 5'000'000'000);
    testing::internal::CaptureStdout();
    timer.printElapsed();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "waste time is " + std::to_string(timer.getElapsed()) + " us\n");
}

}  // namespace
}  // namespace quenor
