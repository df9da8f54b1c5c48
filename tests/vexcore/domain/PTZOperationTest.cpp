#include "vexcore/domain/PTZOperation.h"

#include <gtest/gtest.h>

namespace vexcore {
namespace {

/// The frame to address 1 as an operation's text, empty when it is refused.
std::string decoded(int command1, int command2, int data1, int data2) {
    const int sum = (1 + command1 + command2 + data1 + data2) % 256;
    std::string frame = "\xFF\x01";
    for (const int byte : {command1, command2, data1, data2, sum}) frame += static_cast<char>(byte);
    PTZOperation operation;
    return operation.decodePelcoD(frame.data(), 7) ? operation.toText() : "";
}

TEST(PTZOperation, UnderstandsPelcoD) {
    const struct {
        int command1, command2, data1, data2;
        const char* text;
    } cases[] = {
        {0, 0x00, 0, 0, "(0)"},
        {0, 0x08, 0, 0x20, "(1,32)"},      // up
        {0, 0x02, 0xFF, 0x20, "(4,255)"},  // right
        {0, 0x0C, 1, 2, "(5,1,2)"},        // left and up
        {0, 0x07, 0, 5, "(16,5)"},         // to preset 5
        {0, 0x07, 0, 0x5A, "(65,90)"},     // a scan instead
        {0, 0x07, 0, 0x5B, "(64,91)"},
        {0, 0x23, 0, 3, "(28,3)"},
        {0, 0x23, 2, 3, "(45,3)"},
        {0, 0x23, 1, 3, ""},
        {9, 0x49, 2, 3, "(32,9,2,3)"},
        {1, 0, 0, 0, "(12)"},
        {4, 0, 0, 0, "(14)"},
        {1, 0x08, 0, 7, "(1,7)"},
        {0x92, 1, 2, 3, "(37,1,2,3)"},
        {0x94, 1, 2, 3, "(38,1)"},
        {0, 0x01, 0, 0, ""},
    };
    for (const auto& [command1, command2, data1, data2, text] : cases)
        EXPECT_EQ(decoded(command1, command2, data1, data2), text) << command1 << ' ' << command2;
}

TEST(PTZOperation, RefusesADamagedFrame) {
    const std::string frame("\xFF\x01\x00\x08\x00\x20\x29", 7);
    PTZOperation operation;
    EXPECT_TRUE(operation.decodePelcoD(frame.data(), 7));
    EXPECT_EQ(operation.getAddress(), 1);
    EXPECT_FALSE(operation.decodePelcoD(frame.data(), 6));
    for (const std::size_t damaged : {0, 1, 6}) {
        std::string other = frame;
        ++other[damaged];
        EXPECT_FALSE(operation.decodePelcoD(other.data(), 7)) << damaged;
    }
}

TEST(PTZOperation, TravelsAsText) {
    PTZOperation operation;
    EXPECT_TRUE(operation.parseText("answer (62,1,2, 3,4,5) end"));
    EXPECT_EQ(operation.getOperation(), 62);
    EXPECT_EQ(operation.getArg(5), 5);
    EXPECT_EQ(operation.getArg(6), -1);
    EXPECT_EQ(operation.toText(), "(62,1,2,3,4,5)");
    std::string longest = "(1";
    for (int i = 0; i < 19; ++i) longest += ",7";
    for (const std::string& text :
         {std::string("()"), std::string("("), std::string("5,6"), std::string(")5("), longest + ",7)"})
        EXPECT_FALSE(operation.parseText(text)) << text;
    EXPECT_EQ(operation.toText(), "(62,1,2,3,4,5)");
    EXPECT_TRUE(operation.parseText(longest + ")"));
    EXPECT_EQ(operation.toText(), longest + ")");

    operation.setArg(3, -1);  // ends the text
    operation.setArg(0, 9);
    operation.setArg(20, 9);
    EXPECT_EQ(operation.toText(), "(1,7,7)");
}

}  // namespace
}  // namespace vexcore
