/*
 * Runs small checks on the thread registry and on the byte form of a thread record. A thread is
 * entered under a number, looked up, renamed and removed, and the lookups after each step show
 * what the registry holds. Records are written to a buffer and read back from it, with lengths
 * just below and just at what is needed. The stamp test brackets the registry's own clock reading
 * between two readings of local time.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <string>
#include <thread>

#include "base/thread/GThreadInfo.h"
#include "base/thread/ThreadInfoManager.h"
#include "base/time/DateTime.h"

namespace quenor {
namespace {

TEST(ThreadInfoManager, NamesThreads) {
    ThreadInfoManager threads;
    const auto nameOf = [&threads](int id) {
        std::string name;
        // The leading digit is the result of the lookup, so one text checks both the result and
        // the name. The name is passed to the concatenation by reference and is therefore read
        // after the lookup has filled it.
        return std::to_string(threads.getThreadName(id, name)) + name;
    };
    EXPECT_EQ(nameOf(5), "0UnknownThread");
    int value = -1;
    EXPECT_FALSE(threads.getThreadValue(5, value));
    threads.addThread(5, "first", 7);
    // A second entry under the same number changes neither name nor value: "first" and 7 stay.
    threads.addThread(5, "second", 8);
    EXPECT_EQ(nameOf(5), "1first");
    threads.renameThread(5, "third");
    EXPECT_EQ(nameOf(5), "1third");
    EXPECT_TRUE(threads.getThreadValue(5, value));
    EXPECT_EQ(value, 7);
    threads.removeThread(5);
    EXPECT_EQ(nameOf(5), "0UnknownThread");
    EXPECT_FALSE(threads.getThreadValue(5, value));
    EXPECT_STREQ(ThreadInfoManager::getSignalName(15), "Termination (ANSI)");
    EXPECT_STREQ(ThreadInfoManager::getSignalName(12), "Unknown SignalId");
}

TEST(ThreadInfoManager, StampsWithTheLocalTime) {
    ThreadInfoManager threads;
    std::string time;
    EXPECT_EQ(threads.getStamp(time), 0);
    EXPECT_EQ(time, "");
    const std::uint32_t before = dateTimeToSeconds(getLocalDateTime());
    threads.setStamp(42);
    EXPECT_EQ(threads.getStamp(time), 42);
    unsigned year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    ASSERT_EQ(std::sscanf(time.c_str(), "%4u-%2u-%2u_%2u:%2u:%2u", &year, &month, &day, &hour, &minute, &second), 6);
    const std::uint32_t stamped = makeTime(year, static_cast<int>(month), day, hour, minute, second);
    // The stamp holds whole seconds, so it can equal either bound when the test runs within one
    // second.
    EXPECT_GE(stamped, before);
    EXPECT_LE(stamped, dateTimeToSeconds(getLocalDateTime()));
}

TEST(ThreadInfoManager, CallsAtOnce) {
    std::thread::id caller;
    const auto function = [](void* id) { *static_cast<std::thread::id*>(id) = std::this_thread::get_id(); };
    EXPECT_EQ(ThreadInfoManager::callWith("unused", function, &caller), 0);
    EXPECT_EQ(caller, std::this_thread::get_id());
}

TEST(GThreadInfo, KeepsItsFieldsAsBytes) {
    GThreadInfo info(0x01020304, "name");
    info.setAuxValue(-2);
    std::string bytes(24, '?');
    EXPECT_EQ(info.toBuffer(bytes.data(), 23), -2);
    EXPECT_EQ(bytes, std::string(24, '?'));
    EXPECT_EQ(info.toBuffer(bytes.data(), 24), 24);
    // The number comes first, highest byte first, then the state 2. The interval 60 ends in 0x3c,
    // and eight bytes hold -2. With the four letters this makes 20 + 4 = 24. The length is given
    // because the text contains zero bytes.
    EXPECT_EQ(bytes, std::string("\1\2\3\4\2\0\0\0\0\0\0\x3c\xff\xff\xff\xff\xff\xff\xff\xfename", 24));

    GThreadInfo read(1, "old");
    // The fixed part takes 20 bytes, so 19 are refused and the old name stays.
    EXPECT_EQ(read.fromBuffer(bytes.data(), 19), -2);
    EXPECT_EQ(read.getThreadName(), "old");
    EXPECT_EQ(read.fromBuffer(bytes.data(), 24), 0);
    EXPECT_EQ(read.getThreadId(), 0x01020304);
    EXPECT_EQ(read.getState(), GThreadInfo::Stopped);
    EXPECT_EQ(read.getHeartbeatInterval(), 60);
    EXPECT_EQ(read.getAuxValue(), -2);
    EXPECT_EQ(read.getThreadName(), "name");
    // Exactly 20 bytes are a complete record whose name is empty, and that replaces the name read
    // before.
    EXPECT_EQ(read.fromBuffer(bytes.data(), 20), 0);
    EXPECT_EQ(read.getThreadName(), "");
}

}  // namespace
}  // namespace quenor
