#include <gtest/gtest.h>

#include <string>

#include "base/thread/GThreadInfo.h"
#include "base/thread/ThreadInfoManager.h"

namespace quenor {
namespace {

TEST(ThreadInfoManager, NamesThreads) {
    ThreadInfoManager threads;
    const auto nameOf = [&threads](int id) {
        std::string name;
        return std::to_string(threads.getThreadName(id, name)) + name;
    };
    EXPECT_EQ(nameOf(5), "0UnknownThread");
    threads.addThread(5, "first");
    threads.addThread(5, "second");
    EXPECT_EQ(nameOf(5), "1first");
    threads.renameThread(5, "third");
    EXPECT_EQ(nameOf(5), "1third");
    threads.removeThread(5);
    EXPECT_EQ(nameOf(5), "0UnknownThread");
    EXPECT_STREQ(ThreadInfoManager::getSignalName(15), "Termination (ANSI)");
    EXPECT_STREQ(ThreadInfoManager::getSignalName(12), "Unknown SignalId");
}

TEST(GThreadInfo, KeepsItsFieldsAsBytes) {
    GThreadInfo info(0x01020304, "name");
    info.setAuxValue(-2);
    std::string bytes(24, '?');
    EXPECT_EQ(info.toBuffer(bytes.data(), 23), -2);
    EXPECT_EQ(bytes, std::string(24, '?'));
    EXPECT_EQ(info.toBuffer(bytes.data(), 24), 24);
    EXPECT_EQ(bytes, std::string("\1\2\3\4\2\0\0\0\0\0\0\x3c\xff\xff\xff\xff\xff\xff\xff\xfename", 24));

    GThreadInfo read(1, "old");
    EXPECT_EQ(read.fromBuffer(bytes.data(), 19), -2);
    EXPECT_EQ(read.getThreadName(), "old");
    EXPECT_EQ(read.fromBuffer(bytes.data(), 24), 0);
    EXPECT_EQ(read.getThreadId(), 0x01020304);
    EXPECT_EQ(read.getState(), GThreadInfo::Stopped);
    EXPECT_EQ(read.getHeartbeatInterval(), 60);
    EXPECT_EQ(read.getAuxValue(), -2);
    EXPECT_EQ(read.getThreadName(), "name");
    EXPECT_EQ(read.fromBuffer(bytes.data(), 20), 0);
    EXPECT_EQ(read.getThreadName(), "");
}

}  // namespace
}  // namespace quenor
