/*
 * Checks single pictures taken from a camera by RemoteSnapshot, which needs open() before its two
 * ways of asking, getSnapshotPicture() and getSnapshotPictureV2(). A simulated device delivers a
 * prepared picture and is told to stall, fall silent or refuse. The tests compare the bytes that
 * arrive in an AVData and count the requests that the device heard, which shows how often a failed
 * call was tried again. Sharing the connection and moving the object are covered as well.
 */
#include "vexcore/RemoteSnapshot.h"

#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "tests/TempFolder.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/session/Asker.h"
#include "vexcore/AVData.h"
#include "vexcore/RemoteSnapshotParam.h"

namespace vexcore {
namespace {

TEST(RemoteSnapshot, BringsAPicture) {
    const TempFolder folder;
    // The length 5 has to be given, since the text begins with a zero byte and would otherwise
    // count as empty. The whole picture has 1'200'005 bytes.
    const std::string picture = std::string("\0\0\0\1\x09", 5) + std::string(1'200'000, 'p');
    std::ofstream(folder / "clip", std::ios::binary) << picture;
    const OlderDevice device({"--clip", folder / "clip"});
    RemoteSnapshot camera(device.account());
    RemoteSnapshotParam wanted;
    wanted.setCameraID(1);
    AVData taken;
    EXPECT_EQ(camera.getSnapshotPicture(wanted, taken), -4);
    ASSERT_EQ(camera.open(), 0);
    // Compares by length and content, so a picture that lacks an end or holds bytes of another one
    // fails.
    const auto isWhole = [&] { return std::string(taken.getData(), std::size_t(taken.getDataLength())) == picture; };
    EXPECT_EQ(camera.getSnapshotPicture(wanted, taken), 0);
    EXPECT_TRUE(isWhole());
    EXPECT_EQ(taken.getImageWidth(), 1280);
    EXPECT_EQ(camera.getSnapshotPictureV2(wanted, taken), 0);
    EXPECT_TRUE(isWhole());

    wanted.setCameraID(9);
    EXPECT_EQ(camera.getSnapshotPicture(wanted, taken), -16);
    wanted.setCameraID(1);
    device.tell("media halt=10 pause=2500");
    // The device pauses for 2500 ms in the middle of the picture, so a limit of 100 ms runs out
    // and 20'000 ms is ample. The second call has to bring a whole picture although the first one
    // was given up halfway.
    camera.setTimeout(100);
    EXPECT_EQ(camera.getSnapshotPicture(wanted, taken), -213);
    camera.setTimeout(20'000);
    EXPECT_EQ(camera.getSnapshotPicture(wanted, taken), 0);
    EXPECT_TRUE(isWhole());
    EXPECT_EQ(device.heard("901"), 3) << "a late picture is for nobody";

    device.tell("901 result=-512");
    // Each call reports the device's code, but the three together bring the count of request 2 to
    // no more than two.
    for (int times = 0; times < 3; ++times) EXPECT_EQ(camera.getSnapshotPicture(wanted, taken), -512);
    EXPECT_EQ(device.heard("2"), 2) << "one more try, since it's one connection";

    device.tell("902 result=-714");
    EXPECT_EQ(camera.getSnapshotPictureV2(wanted, taken), -714);

    // Named without a result, the request is answered as usual again. The next failure then comes
    // from the missing picture, -213, and not from -714.
    device.tell("902");
    device.tell("media silent");
    camera.setTimeout(100);
    // A value that the device wouldn't send, so that any write to the record during the failed
    // call shows.
    taken.setCameraNo(7);
    EXPECT_EQ(camera.getSnapshotPictureV2(wanted, taken), -213);
    EXPECT_EQ(taken.getCameraNo(), 7) << "a failure changes nothing";
}

TEST(RemoteSnapshot, BringsAPictureWhileOthersAskOverItsConnection) {
    const TempFolder folder;
    const std::string picture(100'000, 'p');
    std::ofstream(folder / "picture") << picture;
    const OlderDevice device({"--picture", folder / "picture"});
    RemoteSnapshot camera(device.account());
    ASSERT_EQ(camera.open(), 0);
    Asker other(device.account());
    // The second user sends its requests over the camera's connection instead of opening its own.
    other.setTransfer(camera);
    device.tell("media delay=500");
    std::thread asking([&] {
        // Waits until the picture has been asked for. With the media delayed by 500 ms, the other
        // request falls into the time in which the camera is still waiting.
        device.awaitHeard("902", 1);
        EXPECT_EQ(other.ask(), 0);
    });
    RemoteSnapshotParam wanted;
    wanted.setCameraID(1);
    AVData taken;
    EXPECT_EQ(camera.getSnapshotPictureV2(wanted, taken), 0);
    EXPECT_TRUE(std::string(taken.getData(), std::size_t(taken.getDataLength())) == picture);
    asking.join();
}

TEST(RemoteSnapshot, KeepsNoCameraBusyThatHasNoPicture) {
    const OlderDevice device({"--picture", "/dev/null"});
    RemoteSnapshot camera(device.account());
    RemoteSnapshotParam wanted;
    wanted.setCameraID(1);
    AVData taken;
    ASSERT_EQ(camera.open(), 0);
    camera.setTimeout(500);
    EXPECT_EQ(camera.getSnapshotPicture(wanted, taken), -213);
    // Without a picture the request may be repeated until the time is up, but only a few times,
    // not in a tight loop.
    EXPECT_LE(device.heard("901"), 4);
}

TEST(RemoteSnapshot, StaysOpenWithItsPictureWhereItIsMoved) {
    const TempFolder folder;
    std::ofstream(folder / "picture") << "a picture";
    const OlderDevice device({"--picture", folder / "picture"});
    RemoteSnapshotParam wanted;
    wanted.setCameraID(1);
    AVData taken;
    // As the vector grows, it moves its elements to new storage, which moves the opened camera
    // along.
    std::vector<RemoteSnapshot> cameras;
    ASSERT_EQ(cameras.emplace_back(device.account()).open(), 0);
    ASSERT_EQ(cameras[0].getSnapshotPicture(wanted, taken), 0);
    for (int others = 0; others < 3; ++others) cameras.emplace_back();
    // Read only after the moves: the bytes in taken have to remain valid when the object that
    // brought them has changed its place.
    EXPECT_EQ(std::string(taken.getData(), std::size_t(taken.getDataLength())), "a picture");
    EXPECT_EQ(cameras[0].getSnapshotPicture(wanted, taken), 0);

    RemoteSnapshot elsewhere = std::move(cameras[0]);
    // An object that was moved from has no device any more and needs an account before it can be
    // opened again.
    cameras[0].setDeviceInfo(device.account());
    EXPECT_EQ(cameras[0].open(), 0);
    EXPECT_EQ(cameras[0].getSnapshotPicture(wanted, taken), 0) << "what was moved from is as new";
}

}  // namespace
}  // namespace vexcore
