#include "vexcore/protocol/AnswerPieces.h"

#include <gtest/gtest.h>

#include "base/Settings.h"
#include "dictionary/engine/ByteFields.h"
#include "vexcore/LogInfoEx.h"
#include "vexcore/protocol/CommandBody.h"

namespace vexcore {
namespace {

std::string write(std::uint32_t type, std::uint32_t value) {
    return quenor::ByteWriter().write(type).write(value).bytes();
}

TEST(AnswerPieces, EndWithADeviceThatNeverDoes) {
    for (const std::string& piece : {write(1, 2), write(3, 0)}) {
        AnswerPieces pieces;
        std::size_t added = 0;
        while (added <= quenor::Settings::instance().messageBytes && pieces.add(piece) == 0) added += piece.size();
        EXPECT_LT(added, quenor::Settings::instance().messageBytes);
    }
}

TEST(AnswerPieces, AreWrittenAsTheyAreRead) {
    const std::vector<std::string> bodies = writePieces("a log", 3);
    using namespace std::string_literals;
    EXPECT_EQ(bodies, (std::vector{"\0\0\0\1\0\0\0\2"s, "\0\0\0\2\0\0\0\1\0\0\0\3a l"s, "\0\0\0\2\0\0\0\2\0\0\0\2og"s,
                                   "\0\0\0\3"s}));
    AnswerPieces pieces;
    for (const int index : {0, 2, 1, 3}) EXPECT_EQ(pieces.add(bodies[std::size_t(index)]), 0);
    EXPECT_TRUE(pieces.isComplete());
    EXPECT_EQ(pieces.join(), "a log");
    EXPECT_EQ(writePieces("", 3).size(), 2U) << "nothing found";
}

TEST(AnswerPieces, CarryALog) {
    std::vector<LogInfoEx> log(2), read;
    log[1].setLogData("Clock set");
    std::string answer;
    ASSERT_TRUE(writeBody(refer(std::as_const(log)), commandRow(412), answer));
    AnswerPieces pieces;
    for (const std::string& body : writePieces(answer, 100)) EXPECT_EQ(pieces.add(body), 0);
    EXPECT_EQ(readBody(pieces.join(), commandRow(411), refer(read)), 0);
    EXPECT_EQ(read, log);
}

}  // namespace
}  // namespace vexcore
