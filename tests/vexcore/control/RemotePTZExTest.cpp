#include "vexcore/RemotePTZEx.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <chrono>
#include <functional>
#include <thread>

#include "tests/vexcore/OlderDevice.h"
#include "vexcore/Settings.h"

namespace vexcore {
namespace {

class TurningCamera : public testing::Test {
protected:
    TurningCamera() { Settings::instance().ptzChannelCommands = {9001, 9002, 9003, 9004}; }
    ~TurningCamera() override { Settings::instance().ptzChannelCommands.clear(); }

    /// What the camera was told, once it was told that much.
    std::string told(std::size_t length) const {
        const std::string head = "{\"look\": [", end = "]}";
        std::string all;
        for (int i = 0; i < 6000 && all.size() < length; ++i) {
            if (i > 0) std::this_thread::sleep_for(std::chrono::milliseconds(10));
            const std::string answer = device_.tell("look played");
            all = answer.substr(head.size(), answer.size() - head.size() - end.size());
            std::erase(all, '"');
            std::erase(all, ' ');
        }
        return all;
    }

    const OlderDevice device_{{}, "vexcore/control/turning.py"};
    RemotePTZEx camera_{device_.account(), 1};
};

TEST_F(TurningCamera, IsToldEachOperation) {
    const struct {
        std::function<int(RemotePTZEx&)> operation;
        std::string text;
    } cases[] = {
        {[](RemotePTZEx& ptz) { return ptz.rotateUp(11); }, "(1,11)"},
        {[](RemotePTZEx& ptz) { return ptz.rotateDown(12); }, "(2,12)"},
        {[](RemotePTZEx& ptz) { return ptz.rotateLeft(13); }, "(3,13)"},
        {[](RemotePTZEx& ptz) { return ptz.rotateRight(14); }, "(4,14)"},
        {[](RemotePTZEx& ptz) { return ptz.rotateLeftUp(1, 2); }, "(5,1,2)"},
        {[](RemotePTZEx& ptz) { return ptz.rotateLeftDown(1, 2); }, "(6,1,2)"},
        {[](RemotePTZEx& ptz) { return ptz.rotateRightUp(1, 2); }, "(7,1,2)"},
        {[](RemotePTZEx& ptz) { return ptz.rotateRightDown(1, 2); }, "(8,1,2)"},
        {[](RemotePTZEx& ptz) { return ptz.stop(); }, "(0)"},
        {[](RemotePTZEx& ptz) { return ptz.zoomIn(); }, "(9)"},
        {[](RemotePTZEx& ptz) { return ptz.zoomOut(); }, "(10)"},
        {[](RemotePTZEx& ptz) { return ptz.focusFar(); }, "(11)"},
        {[](RemotePTZEx& ptz) { return ptz.focusNear(); }, "(12)"},
        {[](RemotePTZEx& ptz) { return ptz.irisIncrease(); }, "(13)"},
        {[](RemotePTZEx& ptz) { return ptz.irisDecrease(); }, "(14)"},
        {[](RemotePTZEx& ptz) { return ptz.presetSet(5); }, "(15,5)"},
        {[](RemotePTZEx& ptz) { return ptz.presetInvoke(5); }, "(16,5)"},
        {[](RemotePTZEx& ptz) { return ptz.presetRemove(5); }, "(17,5)"},
        {[](RemotePTZEx& ptz) { return ptz.scan(1); }, "(21,1)"},
        {[](RemotePTZEx& ptz) { return ptz.scanSetStartPoint(1); }, "(22,1)"},
        {[](RemotePTZEx& ptz) { return ptz.scanSetStopPoint(1); }, "(23,1)"},
        {[](RemotePTZEx& ptz) { return ptz.runAutoFocus(); }, "(24)"},
        {[](RemotePTZEx& ptz) { return ptz.runAutoIris(); }, "(25)"},
        {[](RemotePTZEx& ptz) { return ptz.setAutoStudyStartPoint(1); }, "(26,1)"},
        {[](RemotePTZEx& ptz) { return ptz.setAutoStudyEndPoint(1); }, "(27,1)"},
        {[](RemotePTZEx& ptz) { return ptz.runAutoStudy(1); }, "(28,1)"},
        {[](RemotePTZEx& ptz) { return ptz.reset(); }, "(29)"},
        {[](RemotePTZEx& ptz) { return ptz.threeDimensionalPositioning(1, -1, 3); }, "(30,1,-1,3)"},
        {[](RemotePTZEx& ptz) { return ptz.setTourStartPoint(1); }, "(31,1)"},
        {[](RemotePTZEx& ptz) { return ptz.addTourPoint(1, 2, 3); }, "(32,1,2,3)"},
        {[](RemotePTZEx& ptz) { return ptz.setTourEndPoint(1); }, "(33,1)"},
        {[](RemotePTZEx& ptz) { return ptz.runTour(1); }, "(34,1)"},
        {[](RemotePTZEx& ptz) { return ptz.stopTour(1); }, "(35,1)"},
        {[](RemotePTZEx& ptz) { return ptz.deleteTour(1); }, "(36,1)"},
        {[](RemotePTZEx& ptz) { return ptz.setKeeper(1, 2, 3); }, "(37,1,2,3)"},
        {[](RemotePTZEx& ptz) { return ptz.runKeeper(1); }, "(38,1)"},
        {[](RemotePTZEx& ptz) { return ptz.runBrush(); }, "(39)"},
        {[](RemotePTZEx& ptz) { return ptz.openLight(); }, "(40)"},
        {[](RemotePTZEx& ptz) { return ptz.closeLight(); }, "(41)"},
        {[](RemotePTZEx& ptz) { return ptz.scanRemove(1); }, "(44,1)"},
        {[](RemotePTZEx& ptz) { return ptz.autoStudyRemove(1); }, "(45,1)"},
        {[](RemotePTZEx& ptz) { return ptz.setInfrared(1, 2, 3, 4); }, "(46,1,2,3,4)"},
        {[](RemotePTZEx& ptz) { return ptz.setPostion(1, 2, 3, 4); }, "(49,1,2,3,4)"},
        {[](RemotePTZEx& ptz) { return ptz.setNorthPostion(); }, "(50)"},
        {[](RemotePTZEx& ptz) { return ptz.setInfraredV2(1, 2, 3, 4, 5); }, "(61,1,2,3,4,5)"},
        {[](RemotePTZEx& ptz) { return ptz.stopBrush(); }, "(63)"},
        {[](RemotePTZEx& ptz) { return ptz.rotateHorizontalScan(); }, "(64)"},
        {[](RemotePTZEx& ptz) { return ptz.rotatePerpendicularScan(90); }, "(65,90)"},
        {[](RemotePTZEx& ptz) { return ptz.setZoomSpeed(3); }, "(67,3)"},
        {[](RemotePTZEx& ptz) { return ptz.setPTZOperation("\xFF\x01\x00\x08\x00\x20\x29", 7); }, "(1,32)"},
    };
    ASSERT_EQ(camera_.open(), 0);
    EXPECT_EQ(camera_.open(), -505);
    std::string expected;
    for (const auto& [operation, text] : cases) {
        EXPECT_EQ(operation(camera_), 0) << text;
        expected += (expected.empty() ? "" : ",") + text;
        ASSERT_EQ(told(expected.size()), expected);
    }
    camera_.close();
    EXPECT_EQ(told(expected.size() + 1), expected + ",{CameraId:1,ConsumerId:7}");
    EXPECT_TRUE(device_.isLeftAlone());
    EXPECT_EQ(device_.tell("look faults"), "{\"look\": []}");
}

TEST_F(TurningCamera, TellsWhereItLooks) {
    ASSERT_EQ(camera_.open(), 0);
    int a = 0, b = 0, c = 0, d = 0, e = 0;
    EXPECT_EQ(camera_.getPostion(a, b, c, d), 0);
    EXPECT_EQ(std::vector<int>({a, b, c, d}), std::vector<int>({10, 20, 30, 40}));
    EXPECT_EQ(camera_.getInfraredV2(a, b, c, d, e), 0);
    EXPECT_EQ(std::vector<int>({a, b, c, d, e}), std::vector<int>({1, 2, 3, 4, 5}));
    device_.tell("9004 result=-16");
    EXPECT_EQ(camera_.getPostion(a, b, c, d), -16);
    EXPECT_EQ(a, 1) << "a failure changes nothing";
    EXPECT_EQ(camera_.setPTZOperation(nullptr, 7), -4);
    EXPECT_EQ(camera_.setPTZOperation("\xFF\x01\x00\x08\x00\x20\x2A", 7), -8);
}

TEST_F(TurningCamera, AlwaysStops) {
    ASSERT_EQ(camera_.open(), 0);
    EXPECT_EQ(camera_.rotateUp(5), 0);
    EXPECT_EQ(camera_.rotateUp(5), 0);  // says nothing new
    EXPECT_EQ(camera_.stop(), 0);
    EXPECT_EQ(camera_.zoomIn(), 0);  // overtakes nothing
    EXPECT_EQ(camera_.rotateLeft(5), 0);
    EXPECT_EQ(camera_.stop(), 0);
    camera_.close();
    EXPECT_EQ(told(24).substr(0, 24), "(1,5),(0),(9),(3,5),(0),");
}

TEST_F(TurningCamera, NeedsTheNumbersOfItsCommands) {
    EXPECT_EQ(camera_.stop(), -503);
    EXPECT_EQ(RemotePTZEx().open(), -8);
    Settings::instance().ptzChannelCommands.clear();
    EXPECT_EQ(camera_.open(), -506);
    EXPECT_FALSE(camera_.isOpen());
}

TEST_F(TurningCamera, ClosesAlthoughTheDeviceIsSilent) {
    device_.tell("9004 silent");
    ASSERT_EQ(camera_.open(), 0);
    int result = 0, a = 0, b = 0, c = 0, d = 0;
    std::thread asking([&] { result = camera_.getPostion(a, b, c, d); });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    camera_.close();
    asking.join();
    EXPECT_EQ(result, -503);
}

TEST(RemotePTZExTest, SaysWhenTheProgramHasNoDescriptorLeft) {
    rlimit usual{};
    ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &usual), 0);
    const rlimit none{0, usual.rlim_max};
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &none), 0);
    EXPECT_EQ(RemotePTZEx(DeviceInfoEx(), 1).open(), -202);
    EXPECT_EQ(setrlimit(RLIMIT_NOFILE, &usual), 0);
}

}  // namespace
}  // namespace vexcore
