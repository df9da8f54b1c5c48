#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <utility>

namespace vexcore {

/// Bytes of a stream, which belong to somebody else.
using Bytes = std::span<const std::uint8_t>;

inline Bytes bytesOf(const void* data, std::size_t length) { return {static_cast<const std::uint8_t*>(data), length}; }

/// Where a frame is put together. It grows with the largest frame that came, and holds no more than its limit.
class GrowingBytes {
public:
    static constexpr std::size_t Limit = 16 << 20;  ///< no camera's picture is larger

    /// False, and unchanged, when the limit would be passed.
    bool append(Bytes bytes) {
        if (begin_ + size_ + bytes.size() > capacity_ && !makeRoom(size_ + bytes.size())) return false;
        if (!bytes.empty()) std::memcpy(data_.get() + begin_ + size_, bytes.data(), bytes.size());
        size_ += bytes.size();
        return true;
    }
    /// Room for that many bytes in all from the start.
    void reserve(std::size_t wanted) {
        if (wanted > capacity_ && wanted <= Limit) move(wanted);
    }
    void clear() { begin_ = size_ = 0; }
    /// Drops bytes from the front.
    void consume(std::size_t length) {
        size_ -= length;
        begin_ = size_ == 0 ? 0 : begin_ + length;
    }

    std::size_t size() const { return size_; }
    std::size_t capacity() const { return capacity_; }
    Bytes bytes() const { return {data_.get() + begin_, size_}; }

private:
    bool makeRoom(std::size_t wanted) {
        if (wanted > Limit) return false;
        move(std::min(std::max(2 * wanted, capacity_), Limit));
        return true;
    }
    void move(std::size_t capacity) {
        auto data = std::make_unique_for_overwrite<std::uint8_t[]>(capacity);
        if (size_ > 0) std::memcpy(data.get(), data_.get() + begin_, size_);
        data_ = std::move(data);
        capacity_ = capacity;
        begin_ = 0;
    }

    std::unique_ptr<std::uint8_t[]> data_;
    std::size_t capacity_ = 0;
    std::size_t begin_ = 0;
    std::size_t size_ = 0;
};

}  // namespace vexcore
