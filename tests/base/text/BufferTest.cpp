/*
 * Checks a byte buffer with a fixed capacity, a length, a read offset and a front that can be
 * dropped. Calls that don't fit return false and change nothing, so most tests follow a refused
 * call with a look at the content. The fixture starts with eight bytes of room, small enough to
 * reach the edges with short texts.
 */
#include "base/text/Buffer.h"

#include <gtest/gtest.h>

#include <limits>
#include <string>

using namespace quenor;

namespace {

// Takes the length from the buffer, so zero bytes count as content.
std::string content(const Buffer& buffer) { return {buffer.getData(), static_cast<std::size_t>(buffer.getLength())}; }

class BufferOfEight : public testing::Test {
protected:
    BufferOfEight() { EXPECT_TRUE(buffer_.alloc(8)); }
    Buffer buffer_;
};

}  // namespace

TEST(Buffer, WithoutRoomRefusesEverything) {
    Buffer buffer;
    char byte = 0;
    EXPECT_FALSE(buffer.copy("a", 1));
    EXPECT_FALSE(buffer.append("a", 1));
    EXPECT_FALSE(buffer.read(&byte, 1));
    EXPECT_EQ(buffer.getData(), nullptr);
    EXPECT_EQ(buffer.getAt(0), nullptr);
    EXPECT_FALSE(buffer.alloc(0));
    EXPECT_FALSE(buffer.alloc(-1));
}

TEST_F(BufferOfEight, TakesWhatFitsAndNothingElse) {
    EXPECT_TRUE(buffer_.append("12345", 5));
    EXPECT_FALSE(buffer_.append("6789", 4));
    EXPECT_FALSE(buffer_.append("6", -1));
    EXPECT_FALSE(buffer_.append(nullptr, 0));
    EXPECT_TRUE(buffer_.append("678", 3));
    EXPECT_EQ(content(buffer_), "12345678");
    EXPECT_FALSE(buffer_.copy("123456789", 9));
    EXPECT_EQ(content(buffer_), "12345678");
    EXPECT_TRUE(buffer_.copy("x", 0));
    EXPECT_EQ(buffer_.getLength(), 0);
    // A length beyond the room is cut to it: 18 becomes 8. The last valid index is then 7.
    buffer_.setLength(18);
    EXPECT_EQ(buffer_.getLength(), 8);
    EXPECT_NE(buffer_.getAt(7), nullptr);
    EXPECT_EQ(buffer_.getAt(8), nullptr);
}

TEST_F(BufferOfEight, IsZeroedAndKeepsItsRoomWhenTheSizeStays) {
    buffer_.append("12345678", 8);
    const char* room = buffer_.getData();
    EXPECT_TRUE(buffer_.alloc(8));
    EXPECT_EQ(buffer_.getData(), room);
    // alloc has set the length to 0, so it is raised again to make the zeroed bytes visible.
    buffer_.setLength(8);
    EXPECT_EQ(content(buffer_), std::string(8, '\0'));
    EXPECT_TRUE(buffer_.alloc(9));
    EXPECT_EQ(buffer_.getCapacity(), 9);
    EXPECT_EQ(buffer_.getLength(), 0);
}

TEST_F(BufferOfEight, IsClearedWithoutTouchingItsRoom) {
    buffer_.append("12345678", 8);
    // Dropping four bytes leaves room for four. After clear the append of eight must fit again,
    // and '1' at the front shows that the old bytes were not wiped.
    buffer_.consume(4);
    buffer_.clear();
    EXPECT_EQ(buffer_.getLength(), 0);
    EXPECT_EQ(*buffer_.getAt(0), '1');
    EXPECT_TRUE(buffer_.append("abcdefgh", 8));
    EXPECT_EQ(content(buffer_), "abcdefgh");
}

TEST_F(BufferOfEight, ReadsFieldAfterField) {
    buffer_.appendInt(258);
    buffer_.appendShort(-3);
    std::uint32_t number = 0;
    std::int16_t small = 0;
    EXPECT_TRUE(buffer_.readInt(number));
    // Four of the six bytes are read, and two are too few for another int. The failed read must
    // leave the offset at 4, or the short behind it would be lost.
    EXPECT_FALSE(buffer_.readInt(number));
    EXPECT_EQ(buffer_.getReadOffset(), 4);
    EXPECT_TRUE(buffer_.readShort(small));
    EXPECT_EQ(number, 258u);
    EXPECT_EQ(small, -3);
    // With the offset at the largest int, a bounds check that adds the field's size to it would
    // overflow.
    buffer_.setReadOffset(std::numeric_limits<int>::max());
    EXPECT_FALSE(buffer_.readShort(small));
}

TEST_F(BufferOfEight, StaysWithinItsRoomAfterBytesWereDropped) {
    buffer_.append("123456", 6);
    char next = 0;
    EXPECT_FALSE(buffer_.consume(7));
    // The dropped front doesn't come back for appending: "56" starts at the fifth byte, "78" fills
    // the room, and a length of 8 is cut to 4. A copy starts at the front again and has all eight
    // bytes.
    EXPECT_TRUE(buffer_.consume(4));
    EXPECT_EQ(content(buffer_), "56");
    EXPECT_TRUE(buffer_.read(&next, 1));
    EXPECT_EQ(next, '5');
    EXPECT_TRUE(buffer_.append("78", 2));
    EXPECT_EQ(content(buffer_), "5678");
    EXPECT_FALSE(buffer_.append("9", 1));
    EXPECT_EQ(buffer_.getAt(4), nullptr);
    buffer_.setLength(8);
    EXPECT_EQ(buffer_.getLength(), 4);
    EXPECT_TRUE(buffer_.copy("12345678", 8));
    EXPECT_EQ(content(buffer_), "12345678");
}

TEST_F(BufferOfEight, EqualsTheSameContentInTheSameRoom) {
    Buffer other;
    other.alloc(9);
    buffer_.copy("12", 2);
    other.copy(buffer_);
    // The content is the same, but the capacities 8 and 9 differ. With equal capacity, a dropped
    // front makes no difference: "012" without its first byte equals "12".
    EXPECT_FALSE(buffer_.equals(other));
    other.alloc(8);
    other.append("012", 3);
    other.consume(1);
    EXPECT_TRUE(buffer_.equals(other));
}
