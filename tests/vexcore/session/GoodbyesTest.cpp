#include "vexcore/session/Goodbyes.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>

#include "tests/LongLine.h"
#include "tests/OwnNamespace.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/session/Asker.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/session/SecuritySessionManager.h"

namespace vexcore {
namespace {

constexpr int stopCommand = 223;  // of a stream

/// At the other end of a long line.
class FarDevice : public OlderDevice {
public:
    FarDevice() : OlderDevice({"--ip", "10.9.0.1"}) {}

    DeviceInfoEx account() const {
        InetAddr address;
        address.setIP("10.9.0.2");
        address.setPORT(port());
        DeviceInfoEx account = OlderDevice::account();
        account.setDeviceAddr(address);
        return account;
    }
};

/// Leaves the stream of a camera, which has no connection for commands.
void leaveStream(const DeviceInfoEx& account) {
    SecuritySessionManager& logins = *SecuritySessionManager::getInstance();
    std::shared_ptr<SecuritySession> session;
    const std::atomic<bool> isCancelled{false};
    ASSERT_EQ(logins.acquire(account, isCancelled, session), 0);
    logins.release({session, buildCommand(stopCommand, {})});
}

TEST(Goodbyes, GetOverALongLine) {
    if (!quenor::isInNamespace(quenor::longLine())) return;
    const FarDevice device;
    Asker asker(device.account());
    ASSERT_EQ(asker.open(), 0);
    SecuritySessionManager::getInstance()->keepAlive(0);
    EXPECT_EQ(device.awaitHeard("17", 1), 1);
    EXPECT_EQ(asker.ask(), 0);
    asker.close();
    EXPECT_TRUE(device.isLeftAlone());
    leaveStream(device.account());
    EXPECT_TRUE(device.isLeftAlone());
}

/// Runs a program to its end, and tells whether it leaves a login behind.
template <class Device>
void endProgram(const std::function<void(const Device&)>& work) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process that has used nothing of the library yet
    static const Device* left = nullptr;
    const Device device;
    const auto run = [&] {
        left = &device;
        std::atexit([] { std::_Exit(left->countLogins()); });  // the last to run
        work(device);
        std::exit(100);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

TEST(Goodbyes, GetOverALongLineAtTheEndOfAProgram) {
    if (!quenor::isInNamespace(quenor::longLine())) return;
    endProgram<FarDevice>([](const FarDevice& device) {
        auto* forgotten = new Asker(device.account());
        if (forgotten->open() != 0) std::_Exit(101);
        leaveStream(device.account());
    });
}

TEST(Goodbyes, AreRepeatedAtTheEndOfAProgram) {
    endProgram<OlderDevice>([](const OlderDevice& device) {
        Asker asker(device.account());
        if (asker.open() != 0) std::_Exit(101);
        device.tell("* silent");
        asker.close();
        device.tell("*");
    });
}

}  // namespace
}  // namespace vexcore
