#include "vexcore/RemoteSecurity.h"

#include <gtest/gtest.h>

#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/session/Asker.h"
#include "vexcore/PrivilegeUser.h"
#include "vexcore/SystemUserParam.h"

namespace vexcore {
namespace {

DeviceInfoEx with(DeviceInfoEx account, const char* password) {
    account.setPassword(password);
    return account;
}

const struct {
    const char* name;
    int (*change)(RemoteSecurity& security);  // "secret" to "fresh"
} ways[] = {
    {"changePassword", [](RemoteSecurity& security) { return security.changePassword("secret", "fresh"); }},
    {"setSystemUserNewPassword",
     [](RemoteSecurity& security) {
         SystemUser user;
         user.setUserName("admin");
         user.setPassword("secret");
         SystemUserParam param;
         param.setSystemUser(user);
         param.setNewPassword("fresh");
         return security.setSystemUserNewPassword(param);
     }},
    {"updateUser",
     [](RemoteSecurity& security) {
         PrivilegeUser user;
         const int result = security.getSelfPrivilegeUser(user);
         user.setPassword("fresh");
         return result == 0 ? security.updateUser(user) : result;
     }},
};

TEST(RemoteSecurity, LeavesNobodyBehindWithAnOldPassword) {
    for (const auto& [name, change] : ways) {
        const OlderDevice device({"--one-login"});
        RemoteSecurity security(device.account());
        Asker early(device.account()), late(with(device.account(), "fresh"));
        EXPECT_EQ(late.open(), -508) << name << ": too early";
        ASSERT_EQ(security.open() | early.open(), 0);
        EXPECT_EQ(change(security), 0) << name;
        EXPECT_EQ(late.open(), 0) << name;
        for (const char* order : {"restart", "restart"}) {
            device.tell(order);
            EXPECT_EQ(early.ask() | late.ask(), 0) << name;
        }
        early.close();
        EXPECT_EQ(early.open(), 0) << name << ": the others are still logged in";
        for (RemoteObject* each : {static_cast<RemoteObject*>(&security), static_cast<RemoteObject*>(&early),
                                   static_cast<RemoteObject*>(&late)}) {
            each->close();
        }
        EXPECT_TRUE(device.isLeftAlone()) << name;
        EXPECT_EQ(early.open(), -508) << name << ": nobody knows him any more";
        EXPECT_EQ(late.open(), 0) << name;
    }
}

/// Whether the device has taken the new password, only the next login tells.
TEST(RemoteSecurity, GoesOnWithThePasswordThatIsRight) {
    const struct {
        const char* rule;
        int result;
    } cases[] = {{"1020 close", -212}, {"1020 silent", -213}, {"1020 result=0", 0}};
    for (const auto& [rule, result] : cases) {
        const OlderDevice device;
        RemoteSecurity security(device.account());
        security.setTimeout(result == -213 ? 300 : 20'000);
        ASSERT_EQ(security.open(), 0);
        device.tell(rule);
        EXPECT_EQ(security.changePassword("secret", "fresh"), result) << rule;
        device.tell("1020");
        device.tell("restart");
        PrivilegeUser user;
        security.setTimeout(20'000);
        EXPECT_EQ(security.getSelfPrivilegeUser(user), 0) << rule;
    }
}

/// It's changed elsewhere, too, and then back to one that was known here.
TEST(RemoteSecurity, LetsInWhoComesWithAFormerPasswordThatIsRightAgain) {
    const OlderDevice device;
    RemoteSecurity security(device.account());
    PrivilegeUser admin;
    ASSERT_EQ(security.open() | security.getSelfPrivilegeUser(admin), 0);
    PrivilegeUser second = admin;
    second.setUserName("second");
    ASSERT_EQ(security.addUser(second), 0);
    DeviceInfoEx account = device.account();
    account.setUserID("second");
    RemoteSecurity elsewhere(account);
    ASSERT_EQ(elsewhere.open(), 0);
    ASSERT_EQ(security.changePassword("secret", "fresh"), 0);

    const auto change = [&](const char* password) {
        admin.setPassword(password);
        return elsewhere.updateUser(admin);
    };
    PrivilegeUser own;
    for (const char* password : {"secret", "fresh", "secret"}) {
        ASSERT_EQ(change("unknown"), 0);
        device.tell("restart");
        EXPECT_EQ(security.getSelfPrivilegeUser(own), -508);
        ASSERT_EQ(change(password), 0);
        Asker late(with(device.account(), password));
        EXPECT_EQ(late.open(), 0) << password;
        EXPECT_EQ(security.getSelfPrivilegeUser(own), 0) << password;
    }
}

}  // namespace
}  // namespace vexcore
