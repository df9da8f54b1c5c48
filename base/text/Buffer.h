#pragma once

#include <cstdint>
#include <vector>

namespace quenor {

/// The bytes of one message. It never grows by itself: alloc() sets its capacity, and whatever doesn't fit is refused
/// with false and changes nothing. Numbers go in and out as they lie in memory; callers bring them into network order.
class Buffer {
public:
    /// Makes room for exactly length bytes, all zero, and empties the buffer. False below 1 or without memory.
    bool alloc(int length);
    /// Empties the buffer, at no cost: its room keeps the old bytes until others are written.
    void clear();
    /// Gives the room back.
    void release();

    int getCapacity() const { return static_cast<int>(block_.size()); }
    int getLength() const { return length_; }
    /// At most what fits behind the start of the content.
    void setLength(int length);

    /// The content; null when there is no room.
    const char* getData() const { return block_.empty() ? nullptr : block_.data() + begin_; }
    char* getBuffer() { return const_cast<char*>(getData()); }
    /// The byte at that place of the content; null behind the room.
    char* getAt(int index);

    /// Replaces the content.
    bool copy(const void* bytes, int length);
    bool copy(const Buffer& other) { return copy(other.getData(), other.getLength()); }
    bool append(const void* bytes, int length);
    bool append(const Buffer& other) { return append(other.getData(), other.getLength()); }
    bool appendInt(std::int32_t value) { return append(&value, sizeof value); }
    bool appendShort(std::int16_t value) { return append(&value, sizeof value); }

    /// Reads the next bytes of the content. alloc() and clear() leave the place; setReadOffset(0) goes to the start.
    bool read(void* target, int length);
    bool readInt(std::int32_t& value) { return read(&value, sizeof value); }
    bool readInt(std::uint32_t& value) { return read(&value, sizeof value); }
    bool readShort(std::int16_t& value) { return read(&value, sizeof value); }
    bool readShort(std::uint16_t& value) { return read(&value, sizeof value); }
    void setReadOffset(int offset) { readOffset_ = offset; }
    int getReadOffset() const { return readOffset_; }

    /// Drops bytes from the front of the content.
    bool consume(int length);

    /// Same capacity, same content.
    bool equals(const Buffer& other) const;

private:
    int room() const { return getCapacity() - begin_; }

    std::vector<char> block_;
    int begin_ = 0;  // of the content
    int length_ = 0;
    int readOffset_ = 0;  // counted from the start of the block, so that consume() doesn't move it
};

}  // namespace quenor
