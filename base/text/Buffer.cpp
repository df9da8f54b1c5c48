#include "base/text/Buffer.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace quenor {

bool Buffer::alloc(int length) {
    if (length < 1) return false;
    if (length == getCapacity()) {
        std::fill(block_.begin(), block_.end(), '\0');
    } else {
        release();
        try {
            block_ = std::vector<char>(static_cast<std::size_t>(length));
        } catch (const std::bad_alloc&) {
            return false;
        }
    }
    clear();
    return true;
}

void Buffer::clear() { begin_ = length_ = 0; }

void Buffer::release() {
    block_ = {};
    begin_ = length_ = 0;
}

void Buffer::setLength(int length) { length_ = std::clamp(length, 0, room()); }

char* Buffer::getAt(int index) { return index >= 0 && index < room() ? getBuffer() + index : nullptr; }

bool Buffer::copy(const void* bytes, int length) {
    if (bytes == nullptr || length < 0 || block_.empty() || length > getCapacity()) return false;
    begin_ = 0;
    length_ = length;
    std::memmove(block_.data(), bytes, static_cast<std::size_t>(length));
    return true;
}

bool Buffer::append(const void* bytes, int length) {
    if (bytes == nullptr || length < 0 || block_.empty() || length > room() - length_) return false;
    std::memmove(getBuffer() + length_, bytes, static_cast<std::size_t>(length));
    length_ += length;
    return true;
}

bool Buffer::read(void* target, int length) {
    const int from = std::max(readOffset_, begin_);
    if (target == nullptr || length < 0 || block_.empty() || length > begin_ + length_ - from) return false;
    std::memcpy(target, block_.data() + from, static_cast<std::size_t>(length));
    readOffset_ = from + length;
    return true;
}

bool Buffer::consume(int length) {
    if (length < 0 || length > length_) return false;
    begin_ += length;
    length_ -= length;
    return true;
}

bool Buffer::equals(const Buffer& other) const {
    return getCapacity() == other.getCapacity() && length_ == other.length_ &&
           std::equal(getData(), getData() + length_, other.getData());
}

}  // namespace quenor
