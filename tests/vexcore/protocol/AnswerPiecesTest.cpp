#include "vexcore/protocol/AnswerPieces.h"

#include <gtest/gtest.h>

#include "base/Settings.h"
#include "dictionary/engine/ByteFields.h"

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

}  // namespace
}  // namespace vexcore
