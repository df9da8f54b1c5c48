#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "tests/TempFolder.h"
#include "tests/vexcore/OlderDevice.h"
#include "vexcore/AVData.h"
#include "vexcore/NTPParam.h"
#include "vexcore/RemoteSystem.h"

namespace vexcore {
namespace {

TEST(RemoteSystem, BringsAPictureWhileItIsAskedForOtherThings) {
    const TempFolder folder;
    const std::string expected = std::string("\0\0\0\1\x09", 5) + std::string(700'000, 'p');
    std::ofstream(folder / "clip", std::ios::binary) << expected;
    const OlderDevice device({"--clip", folder / "clip"});
    RemoteSystem system;
    system.setDeviceInfo(device.account());
    AVData picture;
    EXPECT_EQ(system.getSnapshotPicture(1, picture), -503);
    ASSERT_EQ(system.open(), 0);

    std::thread asking([&] {
        NTPParam ntp;
        for (int i = 0; i < 50; ++i) EXPECT_EQ(system.getNTPParam(1, ntp), 0);
    });
    for (int i = 0; i < 10; ++i) {
        EXPECT_EQ(system.getSnapshotPicture(1, picture), 0);
        EXPECT_TRUE(std::string(picture.getData(), std::size_t(picture.getDataLength())) == expected);
    }
    asking.join();
    EXPECT_EQ(picture.getCameraNo(), 1);

    EXPECT_EQ(system.getSnapshotPicture(9, picture), -16) << "there is no such camera";

    device.tell("media silent");
    system.setTimeout(100);
    EXPECT_EQ(system.getSnapshotPicture(1, picture), -213);
    EXPECT_EQ(std::size_t(picture.getDataLength()), expected.size()) << "a failure changes nothing";
    system.setTimeout(5000);
    NTPParam ntp;
    EXPECT_EQ(system.getNTPParam(1, ntp), 0) << "its late picture is nobody's answer";
}

}  // namespace
}  // namespace vexcore
