#include "base/thread/GThreadInfo.h"

#include <cstring>

namespace quenor {
namespace {

constexpr std::uint32_t HeadLength = 20;

void putNumber(unsigned char* bytes, std::uint64_t value, int count) {
    for (; count > 0; value >>= 8) bytes[--count] = value & 0xff;
}

std::uint64_t takeNumber(const unsigned char* bytes, int count) {
    std::uint64_t value = 0;
    for (int i = 0; i < count; ++i) value = value << 8 | bytes[i];
    return value;
}

}  // namespace

std::uint32_t GThreadInfo::getBufferLength() const { return HeadLength + threadName_.size(); }

int GThreadInfo::toBuffer(void* buffer, std::uint32_t length) const {
    if (length < getBufferLength()) return -2;
    const auto bytes = static_cast<unsigned char*>(buffer);
    const std::int32_t state = state_;
    putNumber(bytes, threadId_, 4);
    std::memcpy(bytes + 4, &state, 4);
    putNumber(bytes + 8, heartbeatInterval_, 4);
    putNumber(bytes + 12, auxValue_, 8);
    threadName_.copy(reinterpret_cast<char*>(bytes + HeadLength), threadName_.size());
    return getBufferLength();
}

int GThreadInfo::fromBuffer(const void* buffer, std::uint32_t length) {
    if (length < HeadLength) return -2;
    const auto bytes = static_cast<const unsigned char*>(buffer);
    std::int32_t state;
    std::memcpy(&state, bytes + 4, 4);
    threadId_ = static_cast<std::int32_t>(takeNumber(bytes, 4));
    state_ = state;
    heartbeatInterval_ = static_cast<std::int32_t>(takeNumber(bytes + 8, 4));
    auxValue_ = static_cast<std::int64_t>(takeNumber(bytes + 12, 8));
    const auto name = reinterpret_cast<const char*>(bytes + HeadLength);
    threadName_.assign(name, strnlen(name, length - HeadLength));
    return 0;
}

}  // namespace quenor
