/*
 * Checks when an account may travel without TLS. A test starts a device with TLS, opens it, and
 * then puts one without TLS on the same port; the library has to remember what it saw there and
 * answer -18 instead of logging in. The order of the steps therefore matters, as each opening or
 * change of the TLS setting alters what is remembered. Tests that need fixed ports end at once,
 * without checking anything, unless isInNamespace() agrees.
 */
#include <gtest/gtest.h>

#include <optional>

#include "base/net/SslCtxManager.h"
#include "tests/OwnNamespace.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/DeviceCertificate.h"
#include "vexcore/DeviceSecurityParam.h"
#include "vexcore/DeviceSummaryInfo.h"
#include "vexcore/RemoteSecurity.h"
#include "vexcore/RemoteSystem.h"

namespace vexcore {
namespace {

constexpr int needsTls = -18;

/// A device whose certificate is checked, and a stranger who can take its place.
class ClearText : public testing::Test {
protected:
    ClearText() {
        // Set anew for each test, because the settings are shared by the whole process and one
        // test below switches the check off.
        quenor::Settings::instance().tlsCheckPeer = true;
        quenor::Settings::instance().tlsCaFile = certificate_.path() + ".crt";
    }
    void startDevice(const char* port = "40000") {
        // emplace() destroys the device that ran before, if there is one, ahead of making the
        // next, so that both can use the same port.
        device_.emplace(std::vector<std::string>{"--port", port, "--tls", certificate_.path()});
    }
    /// Who says that he knows no TLS.
    void startStranger() {
        device_.reset();
        device_.emplace(std::vector<std::string>{"--port", "40000"});
    }

    // Gives the error of open() if there is one, otherwise the result of the setting itself, so
    // one check covers both.
    static int setTls(const DeviceInfoEx& account, bool on) {
        RemoteSystem system(account);
        if (const int result = system.open()) return result;
        CommunicationSecurityParam communication;
        communication.setWebMode(1);
        communication.setCommunicationEncryptFlag(on);
        DeviceSecurityParam param;
        param.setCommunicationSecurityParam(communication);
        return system.setDeviceSecurityParam(param);
    }

    const DeviceCertificate certificate_;
    std::optional<OlderDevice> device_;
};

TEST_F(ClearText, HoldsNoAccountThatWentOverTls) {
    if (!quenor::isInNamespace("")) return;
    const OlderDevice ordinary;
    startDevice();
    EXPECT_EQ(RemoteSystem(device_->account()).open(), 0);
    DeviceInfoEx outdated = device_->account();
    // A login that fails over TLS must not disturb what is remembered of the good account.
    outdated.setPassword("outdated");
    EXPECT_NE(RemoteSystem(outdated).open(), 0);
    startStranger();
    DeviceInfoEx account = device_->account();
    EXPECT_EQ(RemoteSystem(account).open(), needsTls);
    // The refusal has to come before the request is sent, not after the stranger has already heard
    // it.
    EXPECT_EQ(device_->heard("2"), 0);
    // The same name with another password isn't held back by -18: what is kept from the stranger
    // is the password that went over TLS.
    account.setPassword("another");
    EXPECT_NE(RemoteSystem(account).open(), needsTls);
    EXPECT_EQ(RemoteSystem(ordinary.account()).open(), 0) << "it never knew TLS";
}

TEST_F(ClearText, IsAllowedFromWhenTlsIsSwitchedOffUntilItIsBack) {
    if (!quenor::isInNamespace("")) return;
    startDevice();
    // The switch-off itself goes over TLS, so it comes from the checked device, and from then on
    // clear text is accepted there.
    ASSERT_EQ(setTls(device_->account(), false), 0);
    startStranger();
    EXPECT_EQ(setTls(device_->account(), true), 0);
    EXPECT_EQ(RemoteSystem(device_->account()).open(), 0) << "it goes on without until it restarts";
    startDevice();
    // One opening over TLS ends the permission, which is why the stranger is refused afterwards.
    EXPECT_EQ(RemoteSystem(device_->account()).open(), 0);
    startStranger();
    EXPECT_EQ(RemoteSystem(device_->account()).open(), needsTls);
}

/// What a device is can be asked without an account, of which nothing has to be kept back.
TEST_F(ClearText, IsGoodEnoughForNobody) {
    if (!quenor::isInNamespace("")) return;
    const auto ask = [this] {
        DeviceSummaryInfo info;
        constexpr int overTcp = 2;
        return RemoteSystem::getSystemInfo(device_->account().getDeviceAddr(), info, overTcp);
    };
    startDevice();
    EXPECT_EQ(ask(), 0);
    startStranger();
    EXPECT_EQ(ask(), 0);
}

/// What was opened before the device knew TLS says nothing more in the clear once the account has gone over TLS.
TEST_F(ClearText, HoldsNoPasswordThatWasChangedOverTls) {
    if (!quenor::isInNamespace("")) return;
    const struct {
        // Each case has its own port, so that what is remembered from one can't decide the next.
        const char* port;
        bool isUsedAgain, isChecked;
    } cases[] = {{"40001", false, true}, {"40002", true, true}, {"40003", false, false}, {"40004", true, false}};
    for (const auto& [port, isUsedAgain, isChecked] : cases) {
        quenor::Settings::instance().tlsCheckPeer = isChecked;
        // The check was just changed for this case, so the contexts are loaded again before a
        // connection is made.
        quenor::SslCtxManager::getInstance().reload();
        startDevice(port);
        DeviceInfoEx elsewhere = device_->account();  // so that nothing is known yet of the account itself
        InetAddr address = elsewhere.getDeviceAddr();
        address.setIP("localhost");
        elsewhere.setDeviceAddr(address);
        ASSERT_EQ(setTls(elsewhere, false), 0);
        // One session is opened while TLS is off and the other after it is back on; the case
        // chooses which of them changes the password.
        RemoteSecurity early(device_->account()), late(device_->account());
        ASSERT_EQ(early.open(), 0);
        ASSERT_EQ(setTls(elsewhere, true), 0);
        const std::string faults = device_->tell("look faults");  // who switches it on leaves in the clear
        ASSERT_EQ(late.open(), 0);
        RemoteSecurity& changing = isUsedAgain ? early : late;
        EXPECT_EQ(changing.changePassword("secret", "fresh"), 0);
        // Both are closed before the second look at the faults, so that whatever closing sends is
        // covered too.
        late.close();
        early.close();
        EXPECT_TRUE(device_->isLeftAlone());
        EXPECT_EQ(device_->tell("look faults"), faults) << port;
    }
}

TEST_F(ClearText, CanBeForbidden) {
    quenor::Settings::instance().tlsOnly = true;
    const OlderDevice ordinary;
    EXPECT_EQ(RemoteSystem(ordinary.account()).open(), needsTls);
    EXPECT_EQ(ordinary.heard("2"), 0);
    // Put back because the settings outlast the test.
    quenor::Settings::instance().tlsOnly = false;
}

}  // namespace
}  // namespace vexcore
