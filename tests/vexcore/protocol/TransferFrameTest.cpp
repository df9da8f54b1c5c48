#include "vexcore/protocol/TransferFrame.h"

#include <gtest/gtest.h>

#include <random>

#include "vexcore/protocol/Lzhuf.h"

namespace vexcore {
namespace {

/// The body of a frame as a receiver gets it.
std::string read(const std::string& frame, bool& isPacked) {
    UdpCommandHead head;
    EXPECT_TRUE(head.read(frame));
    const std::string body = frame.substr(UdpCommandHead::length);
    EXPECT_EQ(head.bodyLength, body.size());
    isPacked = head.isCompressed;
    return isPacked ? unpackLzhuf(body, 1 << 20).value_or("damaged") : body;
}

std::string noise(std::size_t size) {
    std::minstd_rand random(5);
    std::string bytes;
    while (bytes.size() < size) bytes += static_cast<char>(random() >> 8);
    return bytes;
}

}  // namespace

TEST(TransferFrame, PacksLongCommandsThatGetShorterByIt) {
    const struct {
        std::string command;
        bool mayPack, isPacked;
    } cases[] = {{std::string(1376, 'x'), true, false},
                 {std::string(1377, 'x'), true, true},
                 {std::string(1377, 'x'), false, false},
                 {noise(20'000), true, false},
                 {noise(30'000) + std::string(100'000, ' ') + noise(30'000), true, true}};
    for (const auto& each : cases) {
        bool isPacked = false;
        EXPECT_TRUE(read(writeTransferFrame({}, each.command, each.mayPack), isPacked) == each.command);
        EXPECT_EQ(isPacked, each.isPacked) << each.command.size();
    }
}

TEST(Lzhuf, UnpacksAnythingItPacked) {
    std::minstd_rand random(3);
    for (int round = 0; round < 50; ++round) {
        std::string bytes = "begin";
        const std::size_t size = random() % 9000;
        while (bytes.size() < size) {
            if (random() % 5 == 0) bytes += bytes.substr(random() % bytes.size(), random() % 90);
            bytes += static_cast<char>(' ' + random() % (round + 1));
        }
        EXPECT_EQ(unpackLzhuf(packLzhuf(bytes), 1 << 20), bytes);
    }
    const std::string lasting = noise(100'000);  // the tree is rebuilt
    EXPECT_TRUE(unpackLzhuf(packLzhuf(lasting), 1 << 20) == lasting);
    EXPECT_FALSE(unpackLzhuf(packLzhuf(lasting), 99'999));
    EXPECT_EQ(packLzhuf(std::string(2000, 'x')).substr(0, 4), std::string("\xD0\7\0\0", 4));
}

}  // namespace vexcore
