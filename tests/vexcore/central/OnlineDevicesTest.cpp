/*
 * Feeds announcements to OnlineDevices and checks which changes it reports, with neither sockets
 * nor a clock. hear() passes a command on as if it came from an address, each age() stands for one
 * second, and told() takes the waiting reports out as texts. Reports therefore pile up, or cancel
 * out, until a test calls told().
 */
#include "vexcore/central/OnlineDevices.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <utility>

#include "base/Settings.h"
#include "tests/vexcore/central/Announcements.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace vexcore {
namespace {

using quenor::IPVersion;
constexpr auto announcement = OnlineDevices::Heard::announcement;

class OnlineDevicesTest : public testing::Test {
protected:
    bool hear(const std::string& command, const std::string& from = "10.0.0.5") {
        // The sender's port is arbitrary: reports and questions use the port in the announcement,
        // by default 30001.
        const auto version = from.find(':') == std::string::npos ? IPVersion::v4 : IPVersion::v6;
        return devices_.hear(command, {from, 4711, version}, announcement);
    }
    void wait(int seconds) {
        while (seconds-- > 0) devices_.age();
    }
    /// What a listener is told: "id state" and "id name address:port".
    std::vector<std::string> told() {
        std::vector<std::string> texts;
        while (devices_.hasReport()) {
            // A report may carry a state, a device or both. A device that goes yields a state
            // alone, one that comes yields both.
            const auto [state, device] = devices_.takeReport();
            if (state) texts.push_back(state->getDeviceId() + (" " + std::to_string(state->getOnlineState())));
            if (!device) continue;
            texts.push_back(std::string(device->getDeviceId()) + ' ' + device->getDeviceName() + ' ' +
                            device->getDeviceIP() + ':' + std::to_string(device->getDevicePort()));
        }
        return texts;
    }

    OnlineDevices devices_;
};

}  // namespace

TEST_F(OnlineDevicesTest, TellsWhoComesChangesAndGoes) {
    EXPECT_TRUE(hear(inXml("CAM", "Gate")));
    EXPECT_THAT(told(), ElementsAre("CAM 1", "CAM Gate 10.0.0.5:30001"));
    EXPECT_TRUE(hear(inBytes("CAM")));
    EXPECT_TRUE(hear(asSummary("CAM")));
    EXPECT_THAT(told(), IsEmpty()) << "the forms carry different parts, but nothing has changed";
    hear(inXml("CAM", "Yard"));
    EXPECT_THAT(told(), ElementsAre("CAM 1", "CAM Yard 10.0.0.5:30001"));
    // Thirty silent seconds are still in time; the tests below show that the 31st makes a device
    // count as gone. The 60 that follow yield a single report, not one for each second.
    wait(30);
    EXPECT_THAT(told(), IsEmpty());
    wait(60);
    EXPECT_THAT(told(), ElementsAre("CAM 0"));
    hear(inXml("CAM", "Yard"));
    EXPECT_THAT(told(), ElementsAre("CAM 1", "CAM Yard 10.0.0.5:30001"));
}

TEST_F(OnlineDevicesTest, WhatHappensWhileNobodyListensIsOneChange) {
    hear(inXml("SHORT"));
    hear(inXml("LONG"));
    hear(inXml("STEADY"));
    // Now all three are gone, though nobody was told that they had come. Two of them leave no
    // report at all, and the one that returns is reported once, with its new name.
    wait(31);
    hear(inXml("LONG", "New"));
    EXPECT_THAT(told(), ElementsAre("LONG 1", "LONG New 10.0.0.5:30001"));
    // Has the devices that are online reported once more, though nothing about them has changed.
    devices_.tellAnew();
    EXPECT_THAT(told(), ElementsAre("LONG 1", "LONG New 10.0.0.5:30001"));
}

TEST_F(OnlineDevicesTest, ADeviceWithSeveralAddressesKeepsOneUntilItMoves) {
    const auto port = ":30001";
    const auto address = [&] {
        const auto texts = told();
        return texts.empty() ? "" : texts.back().substr(std::string("CAM Gate ").size());
    };
    hear(inXml("CAM"), "fe80::1%lo");
    EXPECT_EQ(address(), std::string("fe80::1%lo") + port);
    hear(inXml("CAM"), "10.0.0.5");
    EXPECT_EQ(address(), std::string("10.0.0.5") + port) << "which more can reach";
    // Over 100 seconds both addresses are announced in turn, which must not make the reported one
    // flip back and forth.
    for (int i = 0; i < 10; ++i) {
        wait(10);
        hear(inXml("CAM"), "fe80::1%lo");
        hear(inXml("CAM"), "10.0.0.5");
    }
    EXPECT_EQ(address(), "");
    // The kept address has been silent for 15 seconds, and others that use its id can't yet take
    // its place, nor change its name or port. One second later, at 16, a new address is accepted.
    wait(15);
    for (const char* stranger : {"10.0.0.6", "fe80::2%lo"}) hear(inXml("CAM", "Stranger", 22), stranger);
    EXPECT_EQ(address(), "") << "it may still be there";
    wait(1);
    hear(inXml("CAM"), "10.0.0.6");
    EXPECT_EQ(address(), std::string("10.0.0.6") + port);
}

TEST_F(OnlineDevicesTest, TheSilentAreAskedBeforeTheyCountAsGone) {
    hear(inXml("CAM"));
    hear(inXml("OTHER"), "10.0.0.6");
    int questions = 0;
    for (int second = 1; second <= 30; ++second) {
        for (const quenor::Endpoint& asked : devices_.age()) {
            EXPECT_EQ(asked, (quenor::Endpoint{"10.0.0.5", 30001}));
            ++questions;
        }
        hear(inXml("OTHER"), "10.0.0.6");
    }
    // Four questions go to the silent device within the 30 seconds it has left. The other one
    // speaks every second and is not asked.
    EXPECT_EQ(questions, 4);
}

TEST_F(OnlineDevicesTest, TheFilterConcernsNewDevices) {
    hear(inBytes("KNOWN", 1));
    devices_.deviceTypeFilterEnabled = true;
    // An enabled filter without types lets no new device in. With 5 and 7 in it, type 6 is refused
    // and type 7 accepted, while the device known before stays welcome despite its type 1.
    EXPECT_FALSE(hear(inBytes("ONE", 1)));
    devices_.deviceTypeFilter = {5, 7};
    EXPECT_FALSE(hear(inBytes("TWO", 6)));
    EXPECT_TRUE(hear(inBytes("SEVEN", 7)));
    EXPECT_TRUE(hear(inBytes("KNOWN", 1)));
}

TEST_F(OnlineDevicesTest, StrangersFillNoMemoryAndDisplaceNobody) {
    auto& limit = quenor::Settings::instance().announcedDevices;
    // The settings are shared by the whole process, so the old limit is put back at the end.
    const auto usual = std::exchange(limit, 3);
    const std::string cameras = "<CameraDevcieList><CameraDevice/><CameraDevice/><CameraDevice/></CameraDevcieList>";
    // Refused although the list is still empty: its cameras count towards the limit of 3 too.
    EXPECT_FALSE(hear(inXml("HUGE", "", 1, cameras)));
    for (const char* id : {"A", "B", "C"}) EXPECT_TRUE(hear(inXml(id)));
    EXPECT_FALSE(hear(inXml("D")));
    EXPECT_TRUE(hear(inXml("A", "Swollen", 1, cameras))) << "still online, though no more is kept of it";
    // Two texts for each of three devices. The swollen announcement adds none, as its new name is
    // not kept.
    EXPECT_EQ(told().size(), 6U);
    wait(31);
    EXPECT_THAT(told(), ElementsAre("A 0", "B 0", "C 0"));
    // Those that have gone make room again.
    EXPECT_TRUE(hear(inXml("D")));
    limit = usual;
}

}  // namespace vexcore
