#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <span>

namespace vexcore {

/// Bytes of a stream, which belong to somebody else.
using Bytes = std::span<const std::uint8_t>;

inline Bytes bytesOf(const void* data, std::size_t length) { return {static_cast<const std::uint8_t*>(data), length}; }

/// Where a frame is put together. It grows to the largest frame that came and no further than its limit.
class GrowingBytes {
public:
    static constexpr std::size_t Limit = 16 << 20;  ///< no camera's picture is larger

    /// False, and unchanged, when the limit would be passed.
    bool append(Bytes bytes) {
        if (!reserve(size_ + bytes.size())) return false;
        std::memcpy(data_.get() + size_, bytes.data(), bytes.size());
        size_ += bytes.size();
        return true;
    }
    bool reserve(std::size_t wanted) {
        if (wanted <= capacity_) return true;
        if (wanted > Limit) return false;
        const std::size_t capacity = std::min(std::max(wanted, 2 * capacity_), Limit);
        auto data = std::make_unique_for_overwrite<std::uint8_t[]>(capacity);
        if (size_ > 0) std::memcpy(data.get(), data_.get(), size_);
        data_ = std::move(data);
        capacity_ = capacity;
        return true;
    }
    void clear() { size_ = 0; }
    /// Drops bytes from the front.
    void consume(std::size_t length) {
        size_ -= length;
        if (size_ > 0) std::memmove(data_.get(), data_.get() + length, size_);
    }

    std::size_t size() const { return size_; }
    std::size_t capacity() const { return capacity_; }
    bool empty() const { return size_ == 0; }
    Bytes bytes() const { return {data_.get(), size_}; }

private:
    std::unique_ptr<std::uint8_t[]> data_;
    std::size_t size_ = 0;
    std::size_t capacity_ = 0;
};

}  // namespace vexcore
