#include <gtest/gtest.h>

#include <optional>

#include "tests/OwnNamespace.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/DeviceCertificate.h"
#include "vexcore/DeviceSecurityParam.h"
#include "vexcore/RemoteSystem.h"

namespace vexcore {
namespace {

constexpr int needsTls = -18;

/// A device whose certificate is checked, and a stranger who can take its place.
class ClearText : public testing::Test {
protected:
    ClearText() {
        quenor::Settings::instance().tlsCheckPeer = true;
        quenor::Settings::instance().tlsCaFile = certificate_.path() + ".crt";
    }
    void startDevice() { device_.emplace(std::vector<std::string>{"--port", "40000", "--tls", certificate_.path()}); }
    /// Who says that he knows no TLS.
    void startStranger() {
        device_.reset();
        device_.emplace(std::vector<std::string>{"--port", "40000"});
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
    outdated.setPassword("outdated");
    EXPECT_NE(RemoteSystem(outdated).open(), 0);
    startStranger();
    DeviceInfoEx account = device_->account();
    EXPECT_EQ(RemoteSystem(account).open(), needsTls);
    EXPECT_EQ(device_->heard("2"), 0);
    account.setPassword("another");
    EXPECT_NE(RemoteSystem(account).open(), needsTls);
    EXPECT_EQ(RemoteSystem(ordinary.account()).open(), 0) << "it never knew TLS";
}

TEST_F(ClearText, IsAllowedOnceTlsWasSwitchedOff) {
    if (!quenor::isInNamespace("")) return;
    startDevice();
    {
        RemoteSystem system(device_->account());
        ASSERT_EQ(system.open(), 0);
        CommunicationSecurityParam off;
        off.setWebMode(1);
        DeviceSecurityParam param;
        param.setCommunicationSecurityParam(off);
        ASSERT_EQ(system.setDeviceSecurityParam(param), 0);
    }
    startStranger();
    EXPECT_EQ(RemoteSystem(device_->account()).open(), 0);
}

TEST_F(ClearText, CanBeForbidden) {
    quenor::Settings::instance().tlsOnly = true;
    const OlderDevice ordinary;
    EXPECT_EQ(RemoteSystem(ordinary.account()).open(), needsTls);
    EXPECT_EQ(ordinary.heard("2"), 0);
    quenor::Settings::instance().tlsOnly = false;
}

}  // namespace
}  // namespace vexcore
