#include <gtest/gtest.h>
#include <poll.h>

#include <algorithm>
#include <chrono>
#include <future>
#include <optional>
#include <string_view>
#include <thread>

#include "base/net/QNSocket.h"
#include "base/net/RtpPackets.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "tests/HasIPv6.h"
#include "tests/OwnNamespace.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/Clip.h"
#include "tests/vexcore/live/ReadAgain.h"
#include "tests/vexcore/session/Asker.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/AudioInfo.h"
#include "vexcore/RemoteCamera.h"
#include "vexcore/RemoteCamera2.h"
#include "vexcore/RemoteCamera3.h"

namespace vexcore {
namespace {

const Clip& theClip() {
    static const Clip clip(Clip::pictures, Clip::forRtp);
    return clip;
}

/// How a device sends its packets: where the heads of frames stand, and what happens on the way.
struct Way {
    const char* name;
    std::vector<std::string> options;
    const char* rule;
    const char* ip = "127.0.0.1";
};

class CameraByRtp : public testing::TestWithParam<Way> {};

INSTANTIATE_TEST_SUITE_P(
    , CameraByRtp,
    testing::Values(Way{"HeadsInEachPacket", {}, "media"}, Way{"HeadsInTheFirst", {"--heads", "first"}, "media"},
                    Way{"HeadsInThePayload", {"--heads", "payload"}, "media"},
                    Way{"LargestPackets", {"--packet", "65535"}, "media"}, Way{"WithPauses", {}, "media delay=60"},
                    Way{"SwappedAndDoubled", {}, "media swap=3 double=4"},
                    Way{"ClockWraps", {"--clock", "4294800000"}, "media"},
                    Way{"ClockBeginsAtZero", {"--clock", "0"}, "media"}, Way{"IPv6", {"--ip", "::1"}, "media", "::1"}),
    [](const auto& test) { return test.param.name; });

constexpr int longSilence = 100;  // times that nothing has come in half a second

/// So many pictures that a camera hands out.
std::vector<std::string> readSome(RemoteCamera& camera, std::size_t count = Clip::pictures) {
    std::vector<std::string> pictures;
    AVFrameData frame;
    frame.alloc(1 << 20);
    for (int quiet = 0; pictures.size() < count && quiet < longSilence;) {
        const int result = camera.read(frame);
        if (result != 0 && result != readAgain) break;
        quiet = result == 0 ? 0 : quiet + 1;
        if (result == 0 && frame.isVideo()) pictures.emplace_back(frame.getData(), std::size_t(frame.getDataLen()));
    }
    return pictures;
}

std::string join(const std::vector<std::string>& parts) {
    std::string whole;
    for (const std::string& part : parts) whole += part;
    return whole;
}

DeviceInfoEx accountAt(const OlderDevice& device, const std::string& ip) {
    DeviceInfoEx account = device.account();
    InetAddr address = account.getDeviceAddr();
    address.setIPProtoVer(ip.find(':') == std::string::npos ? 1 : 2);
    address.setIP(ip.c_str());
    account.setDeviceAddr(address);
    return account;
}

TEST_P(CameraByRtp, ShowsEveryPicture) {
    if (std::string_view(GetParam().ip) == "::1" && !quenor::hasIPv6()) GTEST_SKIP() << "no IPv6 here";
    std::vector<std::string> options{"--clip", theClip().path(), "--packet", "400"};
    options.insert(options.end(), GetParam().options.begin(), GetParam().options.end());
    const OlderDevice device(options);
    device.tell(GetParam().rule);
    RemoteCamera camera(accountAt(device, GetParam().ip), 1);
    camera.setTransferProtocol(4);
    ASSERT_EQ(camera.open(), 0);
    EXPECT_TRUE(join(readSome(camera)) == readFile(theClip().path()));
    camera.close();
    EXPECT_EQ(device.tell("look faults"), "{\"look\": []}");
    EXPECT_TRUE(device.isLeftAlone());
    EXPECT_EQ(device.heard("203"), 1);
    EXPECT_NE(device.tell("look ports").find("\"goodbye\": true"), std::string::npos);
}

class OneCameraByRtp : public testing::Test {
protected:
    OneCameraByRtp() { camera_.setTransferProtocol(1); }

    const OlderDevice device_{{"--clip", theClip().path(), "--repeats", "100"}};
    RemoteCamera camera_{device_.account(), 1};
};

/// A picture that lost something doesn't come at all, and it takes no other one with it.
TEST_F(OneCameraByRtp, ShowsWhatWasntLost) {
    device_.tell("media lose=10");
    ASSERT_EQ(camera_.open(), 0);
    const std::string clip = readFile(theClip().path());
    const std::string whole = clip + clip + clip + clip;
    std::size_t behind = 0;
    for (const std::string& picture : readSome(camera_)) {
        const std::size_t at = whole.find(picture, behind);
        ASSERT_NE(at, std::string::npos) << "cut, mixed or out of order";
        behind = at + picture.size();
    }
    EXPECT_GT(behind, clip.size()) << "as many as the clip has, without the lost ones";
}

TEST_F(OneCameraByRtp, HandsItsTransportStreamOn) {
    const TempFolder folder;
    const std::string stream = folder / "clip.ts";
    ASSERT_EQ(quenor::runProgram("ffmpeg", {"-nostdin", "-v", "fatal", "-i", theClip().path(), "-c", "copy", stream}),
              0);
    const OlderDevice device({"--clip", stream});
    camera_.setDeviceInfo(device.account());
    ASSERT_EQ(camera_.open(), 0);
    AVFrameData frame;
    frame.alloc(1 << 20);
    const std::string whole = readFile(stream);
    std::string read;
    while (read.size() < whole.size()) {
        ASSERT_EQ(readNext([&] { return camera_.readTS(frame); }), 0) << "after " << read.size();
        read.append(frame.getData(), std::size_t(frame.getDataLen()));
    }
    EXPECT_TRUE(read == whole);
}

TEST_F(OneCameraByRtp, IsSteeredWhileItIsRead) {
    ASSERT_EQ(camera_.open(), 0);
    EXPECT_EQ(camera_.startAudio() | camera_.makeKeyFrame() | camera_.setCurrentConfirmBitRate(1, 512), 0);
    AudioInfo audio;
    EXPECT_EQ(camera_.getAudioInfo(audio), 0);
    EXPECT_EQ(audio.getEncodeType(), 102);
    AVFrameData frame;
    frame.alloc(1 << 20);
    do {
        ASSERT_EQ(readNext([&] { return camera_.read(frame); }), 0);
    } while (frame.isVideo());
    EXPECT_EQ(frame.getDataLen(), 320);
    EXPECT_EQ(camera_.stopAudio(), 0);
    EXPECT_EQ(device_.awaitHeard("303", 1), 1);
    EXPECT_EQ(device_.tell("look faults"), "{\"look\": []}");
}

TEST_F(OneCameraByRtp, GivesEverythingBackWhenItCannotOpen) {
    int closed = 0;
    for (const char* rule : {"101 result=-9", "102 result=-9", "102 answers=101"}) {
        device_.tell(rule);
        EXPECT_EQ(camera_.open(), -202) << rule;
        EXPECT_EQ(device_.awaitHeard("203", ++closed), closed) << rule;
        EXPECT_TRUE(device_.isLeftAlone()) << rule;
        device_.tell(std::string(rule).substr(0, 3));
    }
    device_.tell("101 foreign");
    EXPECT_EQ(camera_.open(), 0) << "only the device's own answers count";
}

TEST_F(OneCameraByRtp, OpensAgainAfterTheDeviceHasLeft) {
    ASSERT_EQ(camera_.open(), 0);
    EXPECT_EQ(readSome(camera_, 5).size(), 5u);
    device_.tell("media close");
    AVFrameData frame;
    frame.alloc(1 << 20);
    int result = 0;
    while (result == 0) result = readNext([&] { return camera_.read(frame); });
    EXPECT_EQ(result, -212);
    camera_.close();
    device_.tell("media");
    ASSERT_EQ(camera_.open(), 0);
    EXPECT_EQ(readSome(camera_, 5).size(), 5u);
}

/// Reads until that ends. Moves the clock only so far that the camera has been silent for a while.
template <class Read>
int readUntilLost(Read read) {
    quenor::ClockShift clock;
    clock.advance(5 * quenor::Second);
    int result = 0;
    // Who only waits for pictures gives a group up much later.
    await("the question whether its login is still there", [&] {
        result = read();
        return result != 0 && result != readAgain;
    });
    return result;
}

TEST_F(OneCameraByRtp, IsMissedWhenItHasRestarted) {
    ASSERT_EQ(camera_.open(), 0);
    EXPECT_EQ(readSome(camera_, 5).size(), 5u);
    device_.tell("restart");
    AVFrameData frame;
    frame.alloc(1 << 20);
    EXPECT_EQ(readUntilLost([&] { return camera_.read(frame); }), -212);
}

/// The device counts session ids anew, so he gets the one that the camera had.
TEST_F(OneCameraByRtp, IsMissedWhenSomebodyElseHasLoggedInSinceTheRestart) {
    Asker other(device_.account());
    ASSERT_EQ(other.open() | camera_.open(), 0);
    EXPECT_EQ(readSome(camera_, 5).size(), 5u);
    device_.tell("restart");
    EXPECT_EQ(other.ask(), 0);
    AVFrameData frame;
    frame.alloc(1 << 20);
    EXPECT_EQ(readUntilLost([&] { return camera_.read(frame); }), -212);
}

TEST_F(OneCameraByRtp, ClosingEndsWhatOthersWaitFor) {
    device_.tell("101 silent");
    int result = 0;
    std::thread opening([&] { result = camera_.open(); });
    EXPECT_GE(device_.awaitHeard("101", 1), 1);
    camera_.close();
    opening.join();
    EXPECT_EQ(result, -503);

    device_.tell("101");
    device_.tell("media silent");
    ASSERT_EQ(camera_.open(), 0);
    std::thread reading([&] {
        AVFrameData frame;
        while ((result = camera_.read(frame)) == readAgain) {
        }
    });
    device_.tell("* silent");
    camera_.close();
    reading.join();
    EXPECT_EQ(result, -503);
}

constexpr char network[] = R"(
ip link add cam type veth peer name far
for host in 1 9; do
    ip address add 10.1.0.$host/24 dev cam
    ip address add fd00::$host/64 dev cam nodad
done
ip link set cam up
ip link set far up
)";

class CameraInAGroup : public testing::TestWithParam<const char*> {
protected:
    void SetUp() override {
        if (quenor::isInNamespace(network)) show(1);
    }
    void show(int repeats) {
        const std::string group = isIPv6() ? "ff12::7:5004" : "239.1.2.3:5004";
        device_.emplace(std::vector<std::string>{"--clip", theClip().path(), "--repeats", std::to_string(repeats),
                                                 "--cameras", "2", "--count", "2", "--ip", GetParam(), "--group", group,
                                                 "--hold"});
        device_->tell("media delay=30");
    }
    static bool isIPv6() { return GetParam()[0] == 'f'; }
    /// Somebody else speaks in the group, as if he were forty cameras.
    static void disturb() {
        const auto version = isIPv6() ? quenor::IPVersion::v6 : quenor::IPVersion::v4;
        const quenor::Endpoint group{isIPv6() ? "ff12::7%cam" : "239.1.2.3", 5004, version};
        const std::string own = isIPv6() ? "fd00::9" : "10.1.0.9";
        quenor::QNSocket stranger(version, quenor::SocketType::datagram);
        ASSERT_TRUE(stranger.open() && stranger.bind({own, 0, version}) && stranger.joinMulticastGroup(group, own));
        for (std::uint32_t source = 1; source <= 40; ++source) {
            const std::string datagram = quenor::writeRtp({.source = source, .payload = "nothing"});
            EXPECT_GT(stranger.sendTo(datagram.data(), int(datagram.size()), group), 0);
        }
    }
    DeviceInfoEx account() const { return accountAt(*device_, GetParam()); }
    /// Of another device, which sends to the same group.
    DeviceInfoEx otherAccount() const {
        DeviceInfoEx account = this->account();
        InetAddr address = account.getDeviceAddr();
        address.setPORT(device_->port(1));
        account.setDeviceAddr(address);
        account.setDeviceID("SIM-0002");
        return account;
    }

    const std::string clip_ = readFile(theClip().path());
    std::optional<OlderDevice> device_;
};

INSTANTIATE_TEST_SUITE_P(, CameraInAGroup, testing::Values("10.1.0.1", "fd00::1"),
                         [](const auto& test) { return test.param[0] == 'f' ? "IPv6" : "IPv4"; });

TEST_P(CameraInAGroup, ShowsItsPicturesToAllWhoWatch) {
    if (!device_) return;
    struct Watcher {
        RemoteCamera2 camera;
        std::string video;
    } watchers[]{
        {{account(), 1, 1}, ""}, {{account(), 1, 1}, ""}, {{account(), 2, 1}, ""}, {{otherAccount(), 1, 1}, ""}};
    for (auto& [camera, video] : watchers) {
        camera.setMulticastFlag(true);
        EXPECT_TRUE(camera.getMulticastFlag());
        ASSERT_EQ(camera.open(), 0);
    }
    unsigned handle = 0;
    EXPECT_EQ(watchers[0].camera.getSocketHandle(handle), 0);
    disturb();
    device_->tell("begin");
    pollfd item{int(handle), POLLIN, 0};
    EXPECT_EQ(::poll(&item, 1, 60'000), 1);
    const auto waits = [&](const Watcher& watcher) { return watcher.video.size() < clip_.size(); };
    for (int quiet = 0; quiet < 20 && std::ranges::any_of(watchers, waits);) {
        for (auto& [camera, video] : watchers) {
            AVFrameData frame;
            const int result = camera.readEx(frame, false, true);
            ASSERT_TRUE(result == 0 || result == readAgain) << result;
            quiet = result == 0 ? 0 : quiet + 1;
            if (result == 0) video.append(frame.getData(), std::size_t(frame.getDataLength()));
        }
    }
    for (auto& [camera, video] : watchers) EXPECT_TRUE(video == clip_) << video.size();

    RemoteCamera2& camera = watchers[0].camera;
    EXPECT_EQ(camera.pause() | camera.resume() | camera.startIntelligenceAnalyse() | camera.makeKeyFrame(), 0);
    EXPECT_EQ(camera.setCurrentStreamId(2), -506);
    for (auto& watcher : watchers) watcher.camera.close();
    EXPECT_TRUE(device_->isLeftAlone());
    EXPECT_EQ(device_->tell("look faults"), "{\"look\": []}");
}

TEST_P(CameraInAGroup, IsMissedWhileAnotherOneGoesOn) {
    if (!device_) return;
    show(100);
    device_->tell("media delay=100");
    RemoteCamera2 lost(account(), 1, 1), other(otherAccount(), 1, 1);
    for (RemoteCamera2* camera : {&lost, &other}) {
        camera->setMulticastFlag(true);
        ASSERT_EQ(camera->open(), 0);
    }
    device_->tell("begin");
    AVFrameData frame;
    EXPECT_EQ(readNext([&] { return lost.readEx(frame, false, true); }), 0);

    device_->tell("restart");
    device_->tell("17 silent");  // it can't say that it has forgotten the login
    quenor::ClockShift clock;
    for (int i = 0; i < 2; ++i) {
        int result = 0;
        while ((result = lost.readEx(frame, false, true)) == 0) {
        }
        EXPECT_EQ(result, readAgain);
        clock.advance(30'000'000);
    }
    EXPECT_EQ(readNext([&] { return lost.readEx(frame, false, true); }), -212);
}

TEST_P(CameraInAGroup, IsMissedWhenItHasRestarted) {
    if (!device_) return;
    show(100);
    RemoteCamera2 camera(account(), 1, 1);
    camera.setMulticastFlag(true);
    ASSERT_EQ(camera.open(), 0);
    device_->tell("begin");
    AVFrameData frame;
    EXPECT_EQ(readNext([&] { return camera.readEx(frame, false, true); }), 0);
    device_->tell("restart");
    EXPECT_EQ(readUntilLost([&] { return camera.readEx(frame, false, true); }), -212);
}

TEST_P(CameraInAGroup, IsPushedToo) {
    if (!device_) return;
    struct Listener : IAVDataListener, IMessageListener {
        int onAVData(const AVFrameData* frame) override {
            video.append(frame->getData(), std::size_t(frame->getDataLength()));
            if (video.size() == whole) ended.set_value();
            return 0;
        }
        int onMessage(const char*, int, int code) override {
            opened.set_value(code);
            return 0;
        }
        std::size_t whole = 0;
        std::string video;
        std::promise<int> opened;
        std::promise<void> ended;
    } listener;
    listener.whole = clip_.size();
    RemoteCamera3 camera(account(), 1, 1);
    camera.setMulticastFlag(true);
    camera.setAVDataListener(&listener);
    camera.setMessageListener(&listener);
    ASSERT_EQ(camera.open(), 0);
    ASSERT_EQ(listener.opened.get_future().get(), 0);
    device_->tell("begin");
    await("all pictures", listener.ended.get_future());
    camera.close();
    EXPECT_TRUE(listener.video == clip_);
}

}  // namespace
}  // namespace vexcore
