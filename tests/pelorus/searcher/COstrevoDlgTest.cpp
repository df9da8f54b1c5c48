#include "pelorus/searcher/COstrevoDlg.h"

#include <gtest/gtest.h>

#include <QHeaderView>
#include <QRadioButton>
#include <QTest>
#include <chrono>
#include <fstream>
#include <future>

#include "base/Settings.h"
#include "platform/Process.h"
#include "tests/pelorus/searcher/Window.h"
#include "tests/pelorus/searcher/engine/DeviceNetwork.h"

namespace pelorus {
namespace {

const QString success = "The device has taken its new settings.";
const QString wrongLogin =
    "For Getting subnet mask and gateway,the device need to fill in the correct user name and password";
const QString noDevice = "Choose a device in the list first.";

/// How many changes of settings the devices behind cam0 have heard of.
int countChanges() {
    std::ifstream log("/run/log0");
    int count = 0;
    for (std::string line; std::getline(log, line);) count += line.find("\"command\": 32506") != std::string::npos;
    return count;
}

}  // namespace

TEST(COstrevoDlgTest, OneOfSeveralNewDevicesGetsItsAddress) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "NEW-1", "ip": "10.1.0.130", "mask": "255.255.0.0", "gateway": "10.1.0.9", "dns": "10.1.0.8"},
             {"id": "NEW-2", "ip": "10.1.0.130"}, {"id": "NEW-3", "ip": "10.1.0.130"}]
END
        devices 1 <<END
            [{"id": "REC", "ip": "10.1.1.130", "type": 5, "model": "R16", "software": "3.0"}]
END)")) {
        return;
    }
    Window window;
    window.type("Password:", "secret");
    ASSERT_TRUE(window.search(4));
    EXPECT_EQ(window.row("REC").mid(1), QStringList({"REC", "30001", "10.1.1.130", "R16", "3.0"}));

    ASSERT_TRUE(window.readDevice("NEW-1"));
    EXPECT_EQ(window.field("Subnet Mask:").text(), "255.255.0.0");
    EXPECT_EQ(window.field("Default Gateway:").text(), "10.1.0.9");
    EXPECT_EQ(window.field("Preferred DNS Server:").text(), "10.1.0.8");

    window.clickDevice("NEW-2");
    EXPECT_TRUE(window.isBusy());
    EXPECT_TRUE(window.takeMessage().startsWith("Another device has the same address"));
    for (int click = 0; click < 2; ++click) emit window.devices().horizontalHeader()->sectionClicked(1);
    EXPECT_EQ(window.devices().item(0, 1)->text(), "REC");
    EXPECT_EQ(window.field("Device ID:").text(), "NEW-2") << "sorting chooses no other device";
    EXPECT_EQ(window.field("Device IP:").text(), "10.1.0.130");
    EXPECT_EQ(window.field("Subnet Mask:").text(), "255.255.255.0") << "that of NEW-1 is no proposal for it";
    window.type("Default Gateway:", "10.1.0.9");
    window.type("Device IP:", "10.1.0.132");
    QTest::keyClick(&window.field("Device IP:"), Qt::Key_Return);
    EXPECT_TRUE(window.answerMessage("Yes").contains("Subnet Mask: 255.255.255.0"));
    EXPECT_EQ(window.takeMessage(), success);
    EXPECT_TRUE(QTest::qWaitFor([&] { return window.row("NEW-2")[3] == "10.1.0.132"; }, 20'000));
    EXPECT_EQ(window.row("NEW-1")[3], "10.1.0.130");
    EXPECT_EQ(window.row("NEW-3")[3], "10.1.0.130");

    // Over a session the list shows the change at once, without a search.
    window.press("Stop");
    ASSERT_TRUE(window.readDevice("REC"));
    window.type("Device IP:", " 10.1.1.140 ");
    window.press("Motify");
    EXPECT_EQ(window.takeMessage(), success);
    EXPECT_EQ(window.row("REC")[3], "10.1.1.140");
    EXPECT_EQ(window.devices().rowCount(), 4);
}

/// The computer remembers for up to a minute which adapter an address belongs to.
TEST(COstrevoDlgTest, TheLastOfSeveralNewDevicesMayHaveToBeAskedAgain) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "NEW-1", "ip": "10.1.0.130"}, {"id": "NEW-2", "ip": "10.1.0.130"}]
END)")) {
        return;
    }
    Window window;
    window.type("Password:", "secret");
    ASSERT_TRUE(window.search(2));
    ASSERT_TRUE(window.readDevice("NEW-1"));
    window.type("Device IP:", "10.1.0.131");
    window.press("Motify");
    EXPECT_EQ(window.takeMessage(), success);
    const auto remember = [](const char* change, const char* adapter) {
        return quenor::runProgram("ip", {"neighbour", change, "10.1.0.130", "lladdr", adapter, "dev", "cam0"});
    };
    ASSERT_EQ(remember("replace", "02:00:00:00:00:01"), 0);
    window.clickDevice("NEW-2");
    EXPECT_TRUE(window.takeMessage().startsWith("Another device had this address before"));
    ASSERT_EQ(remember("delete", "02:00:00:00:00:01"), 0);
    ASSERT_TRUE(window.readDevice("NEW-2"));
    EXPECT_EQ(window.field("Preferred DNS Server:").text(), "192.0.2.53") << "its own, and no proposal";
}

TEST(COstrevoDlgTest, AfterAChangeADeviceIsReachedAtItsNewAddressWithoutAnotherSearch) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "FIRST", "ip": "10.1.0.130"}, {"id": "SECOND", "ip": "10.1.0.150"}]
END)")) {
        return;
    }
    Window window;
    window.type("Password:", "secret");
    ASSERT_TRUE(window.search(2));
    window.press("Stop");
    ASSERT_TRUE(window.readDevice("FIRST"));
    window.type("Device IP:", "10.1.0.140");
    window.press("Motify");
    EXPECT_EQ(window.takeMessage(), success);
    EXPECT_EQ(window.row("FIRST")[3], "10.1.0.130") << "it hasn't been found anew";

    ASSERT_TRUE(window.readDevice("SECOND"));
    window.type("Device IP:", "10.1.0.140");
    window.press("Motify");
    EXPECT_TRUE(window.answerMessage("No").contains("FIRST"));
    window.type("Device IP:", "10.1.0.130");
    window.press("Motify");
    EXPECT_EQ(window.takeMessage(), success) << "the address has become free";

    ASSERT_TRUE(window.readDevice("FIRST"));
    EXPECT_EQ(window.field("Device IP:").text(), "10.1.0.140");
    EXPECT_EQ(window.field("Preferred DNS Server:").text(), "192.0.2.53") << "its own, and no proposal";
}

TEST(COstrevoDlgTest, ASecondNetworkCardKeepsItsAddress) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "REC", "ip": "10.1.0.130", "cards": true, "networks": [{"NetId": 2, "WorkingType": 3, "IPProtoVer": 1,
              "LocalIp": "10.1.0.131", "LocalSubnetMask": "255.255.255.0", "Gateway": "10.1.0.1",
              "PrimaryDNSIp": "10.1.0.7"}]}]
END)")) {
        return;
    }
    Window window;
    window.type("Password:", "secret");
    ASSERT_TRUE(window.search(1));
    const auto searchUntilAt = [&](const char* address) {  // each search finds the other card
        window.press("Stop");
        window.press("Start");
        EXPECT_TRUE(QTest::qWaitFor([&] { return window.row("REC")[3] == address; }, 20'000));
    };
    searchUntilAt("10.1.0.131");
    ASSERT_TRUE(window.readDevice("REC"));
    EXPECT_EQ(window.field("Preferred DNS Server:").text(), "10.1.0.7");
    searchUntilAt("10.1.0.130");
    EXPECT_EQ(window.field("Device IP:").text(), "10.1.0.131");
    window.type("Preferred DNS Server:", "10.1.0.8");
    window.press("Motify");
    EXPECT_EQ(window.takeMessage(), success);

    ASSERT_TRUE(window.readDevice("REC"));
    EXPECT_EQ(window.field("Device IP:").text(), "10.1.0.130");
    EXPECT_EQ(window.field("Preferred DNS Server:").text(), "192.0.2.53");
    searchUntilAt("10.1.0.131");
    ASSERT_TRUE(window.readDevice("REC"));
    EXPECT_EQ(window.field("Preferred DNS Server:").text(), "10.1.0.8");
}

TEST(COstrevoDlgTest, AnAddressThatSomebodyElseHasGivenIsNotTakenBackUnasked) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "CAM", "ip": "10.1.0.130"}]
END)")) {
        return;
    }
    Window window;
    window.type("Password:", "secret");
    ASSERT_TRUE(window.search(1));
    ASSERT_TRUE(window.readDevice("CAM"));

    std::promise<int> result;
    NetworkSettings somebody;
    somebody.change(
        {.device = {FoundDeviceInfo().setDeviceId("CAM").setIp("10.1.0.130")},
         .account = User().setUserName("admin").setPassword("secret")},
        HostNetwork().setNetId(1).setLocalIp("10.1.0.140").setLocalSubnetMask("255.255.255.0").setGateway("10.1.0.1"),
        [&](const auto& outcome) { result.set_value(outcome.result); });
    ASSERT_EQ(result.get_future().get(), 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return window.row("CAM")[3] == "10.1.0.140"; }, 20'000));
    window.type("Preferred DNS Server:", "10.1.0.8");
    window.press("Motify");
    EXPECT_TRUE(window.answerMessage("No").contains("10.1.0.140"));
    EXPECT_EQ(countChanges(), 1);

    ASSERT_TRUE(window.readDevice("CAM"));
    window.type("Preferred DNS Server:", "10.1.0.8");
    window.press("Motify");
    EXPECT_EQ(window.takeMessage(), success);
    EXPECT_EQ(window.row("CAM")[3], "10.1.0.140");
}

TEST(COstrevoDlgTest, AFailureIsToldAndNothingIsSentInVain) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "LOCKED", "ip": "10.1.0.130", "password": "another"},
             {"id": "STUBBORN", "ip": "10.1.0.140", "script": ["32506 result=-8"]},
             {"id": "HASTY", "ip": "10.1.0.160", "type": 5, "script": ["32506 close"]}]
END)")) {
        return;
    }
    Window window;
    window.type("Password:", "secret");
    window.type("Device IP:", "10.1.0.150");
    window.press("Motify");
    EXPECT_EQ(window.takeMessage(), noDevice);
    ASSERT_TRUE(window.search(3));

    window.clickDevice("LOCKED");
    EXPECT_TRUE(window.takeMessage().startsWith(wrongLogin));
    EXPECT_EQ(window.field("Device ID:").text(), "LOCKED");
    EXPECT_EQ(window.field("Subnet Mask:").text(), "255.255.255.0");
    window.type("Default Gateway:", "10.1.0.1");
    window.press("Motify");
    const QString question = window.answerMessage("No");
    EXPECT_TRUE(question.contains("Subnet Mask: 255.255.255.0")) << "it is only proposed";
    EXPECT_FALSE(question.contains("Gateway")) << "the user has typed it";
    window.type("Device IP:", "10.1.0.256");
    window.press("Motify");
    EXPECT_FALSE(window.isBusy());
    EXPECT_TRUE(window.field("Device IP:").hasSelectedText());

    window.type("Password:", "another");
    QTest::keyClick(&window.field("Password:"), Qt::Key_Return);
    ASSERT_TRUE(window.waitUntilIdle());
    EXPECT_EQ(window.field("Preferred DNS Server:").text(), "192.0.2.53") << "read with the right password";

    window.type("Device IP:", "10.1.0.140");
    window.type("Subnet Mask:", "255.255.255.0");
    window.press("Motify");
    EXPECT_TRUE(window.answerMessage("No").contains("STUBBORN")) << "it has this address";
    window.type("Subnet Mask:", "1.2.3.4");
    window.press("Motify");
    EXPECT_TRUE(window.answerMessage("No").contains("1.2.3.4"));
    window.clickDevice("STUBBORN");
    EXPECT_TRUE(window.takeMessage().startsWith(wrongLogin));
    window.press("Clean All");
    window.press("Motify");
    EXPECT_EQ(window.takeMessage(), noDevice);
    EXPECT_EQ(countChanges(), 0);

    window.press("Stop");
    ASSERT_TRUE(window.search(3));
    window.type("Password:", "secret");
    ASSERT_TRUE(window.readDevice("STUBBORN"));
    window.type("Device IP:", "10.1.0.141");
    window.press("Motify");
    const QString refusal = window.takeMessage();
    EXPECT_TRUE(refusal.startsWith("The device's settings could not be changed.") && refusal.contains("-8"));
    EXPECT_EQ(window.row("STUBBORN")[3], "10.1.0.140");

    ASSERT_TRUE(window.readDevice("HASTY"));
    window.type("Device IP:", "10.1.0.161");
    window.press("Motify");
    EXPECT_TRUE(window.takeMessage().startsWith("The device was told its new settings")) << "it has taken them";
}

TEST(COstrevoDlgTest, ADeviceWithoutAnIdIsNotChosenAnyMoreOnceTheListWasClearedDuringItsChange) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "", "ip": "10.1.0.130", "script": ["32506 delay=1000"]}]
END)")) {
        return;
    }
    Window window;
    window.type("Password:", "secret");
    ASSERT_TRUE(window.search(1));
    window.press("Stop");
    ASSERT_TRUE(window.readDevice(""));
    window.type("Preferred DNS Server:", "10.1.0.8");
    window.press("Motify");
    EXPECT_TRUE(window.isBusy());
    window.press("Clean All");
    EXPECT_EQ(window.takeMessage(), success);
    window.press("Motify");
    EXPECT_EQ(window.takeMessage(), noDevice);
}

TEST(COstrevoDlgTest, ADeviceWithDhcpKeepsItWhenSomethingElseChanges) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "CAM", "ip": "10.1.0.130"}]
END)")) {
        return;
    }
    Window window;
    window.type("Password:", "secret");
    ASSERT_TRUE(window.search(1));
    auto& automatic = *window.widget().findChildren<QRadioButton*>().first();
    ASSERT_TRUE(window.readDevice("CAM"));
    EXPECT_FALSE(automatic.isChecked());
    automatic.click();
    window.press("Motify");
    EXPECT_EQ(window.takeMessage(), success);
    for (const char* dns : {"10.1.0.7", "10.1.0.8"}) {
        window.press("Clean All");
        EXPECT_FALSE(automatic.isChecked()) << "nothing is known of the next device";
        window.press("Stop");
        ASSERT_TRUE(window.search(1));
        ASSERT_TRUE(window.readDevice("CAM"));
        EXPECT_TRUE(automatic.isChecked());
        window.type("Preferred DNS Server:", dns);
        window.press("Motify");
        EXPECT_EQ(window.takeMessage(), success);
    }
}

TEST(COstrevoDlgTest, AKeyInTheFileCountsFromTheNextClickOn) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "CAM", "ip": "10.1.0.130"}]
END)")) {
        return;
    }
    const std::string key = quenor::Settings::instance().passwordFieldKey;
    Window window("[DEFAULT]\nUserName=admin\nPassword=secret\n");
    EXPECT_EQ(quenor::Settings::instance().passwordFieldKey, quenor::Settings().passwordFieldKey) << "the kit's own";
    ASSERT_TRUE(window.search(1));
    window.clickDevice("CAM");
    EXPECT_TRUE(window.takeMessage().startsWith(wrongLogin));
    window.writeConfig("[DEFAULT]\nCipherKey=short\n");
    window.clickDevice("CAM");
    EXPECT_TRUE(window.takeMessage().contains("5 characters"));
    window.writeConfig("[DEFAULT]\nCipherKey=" + key + "\n");
    ASSERT_TRUE(window.readDevice("CAM"));
    EXPECT_EQ(window.field("Preferred DNS Server:").text(), "192.0.2.53");
}

TEST(COstrevoDlgTest, TheWindowNeverWaitsForADevice) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "SILENT", "ip": "10.1.0.130", "script": ["11001 silent", "32506 silent"]},
             {"id": "QUICK", "ip": "10.1.0.140"}]
END)")) {
        return;
    }
    using Clock = std::chrono::steady_clock;
    Window window;
    window.type("Password:", "secret");
    ASSERT_TRUE(window.search(2));
    auto start = Clock::now();
    window.clickDevice("SILENT");
    QTest::qWait(300);
    EXPECT_TRUE(window.isBusy());
    ASSERT_TRUE(window.readDevice("QUICK"));
    EXPECT_EQ(window.field("Device IP:").text(), "10.1.0.140");
    EXPECT_LT(Clock::now() - start, std::chrono::seconds(4)) << "the first device has five seconds for its answer";

    window.clickDevice("SILENT");
    window.press("Clean All");
    EXPECT_FALSE(window.isBusy());
    EXPECT_EQ(window.field("Subnet Mask:").text(), "");

    window.press("Stop");
    ASSERT_TRUE(window.search(2));
    window.markDevice("SILENT");
    window.widget().findChildren<QRadioButton*>().first()->click();
    window.press("Motify");
    QTest::qWait(300);
    EXPECT_TRUE(window.isBusy());
    EXPECT_FALSE(window.devices().isEnabled()) << "the change goes on, so no other device can be chosen";
    start = Clock::now();
    window.close();
    EXPECT_LT(Clock::now() - start, std::chrono::seconds(6)) << "the change would take eight";
}

TEST(COstrevoDlgTest, TheActivePageSearchesItsRangesAndEndsByItself) {
    if (!isInDeviceNetwork(R"(
        devices 0 <<END
            [{"id": "A", "ip": "10.1.0.130"}, {"id": "B", "ip": "10.1.0.190"}, {"id": "OUTSIDE", "ip": "10.1.0.201"}]
END)")) {
        return;
    }
    Window window;
    ASSERT_TRUE(window.search(3));
    window.widget().findChild<QTabWidget*>()->setCurrentIndex(1);
    EXPECT_EQ(window.devices().rowCount(), 0);
    window.type("BeginIP", "10.1.0.120");
    window.type("EndIP", "10.1.0.200");
    window.press("Add");
    window.press("Start");
    EXPECT_FALSE(window.button("Add").isEnabled());
    window.type("EndIP", "10.1.0.210");
    QTest::keyClick(&window.field("EndIP"), Qt::Key_Return);
    EXPECT_EQ(window.widget().findChild<ActiveSearch2*>()->findChild<ListCtrlEx*>()->rowCount(), 1)
        << "it would look as if that were searched too";
    EXPECT_TRUE(QTest::qWaitFor([&] { return window.button("Start").isEnabled(); }, 20'000));
    EXPECT_TRUE(window.button("Add").isEnabled());
    EXPECT_EQ(window.devices().rowCount(), 2);
    EXPECT_EQ(window.row("B")[3], "10.1.0.190");

    // This search doesn't hear that a device announces its new address.
    window.type("Password:", "secret");
    ASSERT_TRUE(window.readDevice("B"));
    window.type("Device IP:", "10.1.0.195");
    window.press("Motify");
    EXPECT_EQ(window.takeMessage(), success);
    EXPECT_EQ(window.row("B")[3], "10.1.0.195");
}

TEST(COstrevoDlgTest, ARangeSearchFromWhichNoQuestionCanLeaveSaysSo) {
    if (!isInDeviceNetwork("ip address flush dev cam0; ip address flush dev cam1")) return;
    Window window;
    window.widget().findChild<QTabWidget*>()->setCurrentIndex(1);
    window.type("BeginIP", "10.1.0.120");
    window.type("EndIP", "10.1.0.130");
    window.press("Add");
    window.press("Start");
    EXPECT_TRUE(window.takeMessage().startsWith("The search can't start."));
    EXPECT_TRUE(window.button("Start").isEnabled());
}

}  // namespace pelorus
