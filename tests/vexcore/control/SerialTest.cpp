#include <gtest/gtest.h>

#include <atomic>
#include <functional>

#include "tests/Await.h"
#include "tests/vexcore/OlderDevice.h"
#include "vexcore/RemotePTZ.h"
#include "vexcore/RemoteRS485Ex.h"

namespace vexcore {
namespace {

std::string hex(const std::string& bytes) {
    std::string text;
    for (const char byte : bytes) {
        for (const int digit : {byte >> 4 & 15, byte & 15}) text += "0123456789abcdef"[digit];
    }
    return text;
}

/// What the device's line has got since the last look.
class Line {
public:
    std::string heard() {
        const std::string all = device.tell("look line"), mark = "{\"look\": \"";
        const std::string line = all.substr(mark.size(), all.size() - mark.size() - 2);
        const std::string fresh = line.substr(seen_);
        seen_ = line.size();
        return fresh;
    }
    const OlderDevice device;

private:
    std::size_t seen_ = 0;
};

TEST(RemoteRS485, WritesEverything) {
    Line line;
    RemoteRS485 port(line.device.account());
    const std::string bytes(3000, 'x');
    EXPECT_EQ(port.openCOM(1, 0), -503);
    ASSERT_EQ(port.open(), 0);
    EXPECT_EQ(port.write(bytes.data(), 5), -8) << "no port yet";
    EXPECT_EQ(port.openCOM(9, 0), -16);
    EXPECT_EQ(port.openCOM(1, 0), 0);
    EXPECT_EQ(port.write(bytes.data(), int(bytes.size())), 0);
    EXPECT_EQ(line.heard(), hex(bytes));
    EXPECT_EQ(port.closeCOM(), 0);
}

TEST(RemoteRS485Ex, WritesAndReads) {
    const OlderDevice device;
    RS485Device settings;
    settings.setComId(1);
    settings.setComName("COM1");
    RemoteRS485Ex port(device.account(), settings);
    char bytes[100];
    EXPECT_EQ(port.read(bytes, 100), -503);
    ASSERT_EQ(port.open(), 0);
    for (const std::string& text : {std::string("first\0\1", 7), std::string("second")}) {
        EXPECT_EQ(port.write(text.data(), int(text.size())), 0);
        ASSERT_EQ(port.read(bytes, 100), int(text.size()));
        EXPECT_EQ(std::string(bytes, text.size()), text);
    }
    EXPECT_EQ(port.read(bytes, 100), 0);
    port.close();
    EXPECT_TRUE(device.isLeftAlone());
    EXPECT_EQ(device.tell("look faults"), "{\"look\": []}");
}

TEST(RemoteRS485Ex, ReadsOnAfterSilence) {
    const OlderDevice device;
    RS485Device settings;
    settings.setComId(1);
    RemoteRS485Ex port(device.account(), settings);
    ASSERT_EQ(port.open(), 0);
    char bytes[100];
    EXPECT_EQ(port.write("late", 4), 0);
    await("the bytes on the line", [&] { return device.tell("look line") == R"({"look": "6c617465"})"; });
    device.tell("618 delay=7500 times=1");
    EXPECT_EQ(port.read(bytes, 100), -213);
    ASSERT_EQ(port.read(bytes, 3), 3);
    ASSERT_EQ(port.read(bytes + 3, 97), 1);
    EXPECT_EQ(std::string(bytes, 4), "late");
}

TEST(RemotePTZ, ClosesItsPortWithoutWaitingForASilentDevice) {
    const OlderDevice device, other;
    RemotePTZ ptz(device.account(), 1);
    ASSERT_EQ(ptz.open(), 0);
    ptz.close();
    EXPECT_TRUE(device.isLeftAlone());
    EXPECT_EQ(device.heard("605"), 1);

    ASSERT_EQ(ptz.open(), 0);
    RemoteRS485 waiting(other.account());
    ASSERT_EQ(waiting.open(), 0);
    device.tell("* silent");
    other.tell("604 silent");
    std::atomic<bool> hasWaited{false};
    std::thread another([&] {
        waiting.openCOM(1, 0);  // for five seconds
        hasWaited = true;
    });
    ptz.close();
    EXPECT_FALSE(hasWaited);
    waiting.close();
    another.join();
}

TEST(RemotePTZ, SpeaksPelco) {
    // Each operation and the middle of its frame: two commands and two data. Pelco-P has others where both are given.
    const struct {
        std::function<int(RemotePTZ&)> operation;
        const char* d;
        const char* p = nullptr;
    } cases[] = {
        {[](RemotePTZ& ptz) { return ptz.stop(); }, "00000000"},
        {[](RemotePTZ& ptz) { return ptz.rotateUp(0x20); }, "00080020"},
        {[](RemotePTZ& ptz) { return ptz.rotateDown(1); }, "00100001"},
        {[](RemotePTZ& ptz) { return ptz.rotateLeft(2); }, "00040200"},
        {[](RemotePTZ& ptz) { return ptz.rotateRight(0x20); }, "00022000"},
        {[](RemotePTZ& ptz) { return ptz.rotateLeftUp(1, 2); }, "000c0102"},
        {[](RemotePTZ& ptz) { return ptz.rotateLeftDown(1, 2); }, "00140102"},
        {[](RemotePTZ& ptz) { return ptz.rotateRightUp(1, 2); }, "000a0102"},
        {[](RemotePTZ& ptz) { return ptz.rotateRightDown(1, 2); }, "00120102"},
        {[](RemotePTZ& ptz) { return ptz.rotateHorizontalScan(); }, "0007005b"},
        {[](RemotePTZ& ptz) { return ptz.rotatePerpendicularScan(1); }, "0007005a"},
        {[](RemotePTZ& ptz) { return ptz.zoomIn(); }, "00200000"},
        {[](RemotePTZ& ptz) { return ptz.zoomOut(); }, "00400000"},
        {[](RemotePTZ& ptz) { return ptz.focusFar(); }, "00800000", "01000000"},
        {[](RemotePTZ& ptz) { return ptz.focusNear(); }, "01000000", "02000000"},
        {[](RemotePTZ& ptz) { return ptz.irisIncrease(); }, "02000000", "04000000"},
        {[](RemotePTZ& ptz) { return ptz.irisDecrease(); }, "04000000", "08000000"},
        {[](RemotePTZ& ptz) { return ptz.runAutoFocus(); }, "002b0000"},
        {[](RemotePTZ& ptz) { return ptz.runAutoIris(); }, "002d0000"},
        {[](RemotePTZ& ptz) { return ptz.presetSet(5); }, "00030005"},
        {[](RemotePTZ& ptz) { return ptz.presetInvoke(5); }, "00070005"},
        {[](RemotePTZ& ptz) { return ptz.presetRemove(5); }, "00050005"},
        {[](RemotePTZ& ptz) { return ptz.scan(1); }, "001b0001"},
        {[](RemotePTZ& ptz) { return ptz.scanSetStartPoint(1); }, "00110001"},
        {[](RemotePTZ& ptz) { return ptz.scanSetStopPoint(1); }, "00130001"},
        {[](RemotePTZ& ptz) { return ptz.setAutoStudyStartPoint(1); }, "001f0001"},
        {[](RemotePTZ& ptz) { return ptz.setAutoStudyEndPoint(1); }, "00210001"},
        {[](RemotePTZ& ptz) { return ptz.runAutoStudy(1); }, "00230001"},
        {[](RemotePTZ& ptz) { return ptz.autoStudyRemove(1); }, "00230201"},
        {[](RemotePTZ& ptz) { return ptz.setTourStartPoint(1); }, "00470001"},
        {[](RemotePTZ& ptz) { return ptz.addTourPoint(1, 2, 3); }, "01490203"},
        {[](RemotePTZ& ptz) { return ptz.setTourEndPoint(1); }, "004b0001"},
        {[](RemotePTZ& ptz) { return ptz.runTour(1); }, "004f0001"},
        {[](RemotePTZ& ptz) { return ptz.stopTour(1); }, "00510001"},
        {[](RemotePTZ& ptz) { return ptz.deleteTour(1); }, "004d0001"},
        {[](RemotePTZ& ptz) { return ptz.setKeeper(1, 2, 3); }, "92010203"},
        {[](RemotePTZ& ptz) { return ptz.runKeeper(1); }, "94010000"},
    };
    Line line;
    RemotePTZ ptz(line.device.account(), 1);
    ASSERT_EQ(ptz.open(), 0);
    for (const auto& [operation, d, p] : cases) {
        ptz.setProtocol(RemotePTZ::PelcoD);
        EXPECT_EQ(operation(ptz), 0);
        EXPECT_EQ(line.heard().substr(0, 12), std::string("ff01") + d);
        ptz.setProtocol(RemotePTZ::PelcoP);
        EXPECT_EQ(operation(ptz), 0);
        EXPECT_EQ(line.heard().substr(0, 14), std::string("a000") + (p ? p : d) + "af");
    }
    ptz.setProtocol(RemotePTZ::PelcoD);
    EXPECT_EQ(ptz.rotateUp(0x20), 0);
    EXPECT_EQ(line.heard(), "ff010008002029");
    ptz.setProtocol(RemotePTZ::PelcoP);
    EXPECT_EQ(ptz.rotateRight(0x20), 0);
    EXPECT_EQ(line.heard(), "a00000022000af2d");
    ptz.close();
}

}  // namespace
}  // namespace vexcore
