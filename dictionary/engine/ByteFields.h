#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace quenor {

/// Takes the fields of a binary message one after the other, numbers in network order. What would reach past the end
/// gives false and takes nothing, so lengths and counts from a peer need no check of their own.
class ByteReader {
public:
    /// The bytes must outlive the reader.
    explicit ByteReader(std::string_view bytes) : left_(bytes) {}

    std::size_t left() const { return left_.size(); }

    template <std::integral Number>
    bool read(Number& value) {
        if (left_.size() < sizeof(Number)) return false;
        std::uint64_t bits = 0;
        for (std::size_t i = 0; i < sizeof(Number); ++i) bits = bits << 8 | static_cast<unsigned char>(left_[i]);
        left_.remove_prefix(sizeof(Number));
        value = static_cast<Number>(bits);
        return true;
    }

    bool readBytes(std::size_t length, std::string& bytes);
    /// A text in a field of fixed width, up to its first zero byte.
    bool readText(std::size_t width, std::string& text);
    /// A 32-bit length and as many bytes.
    bool readCounted(std::string& bytes);

private:
    std::string_view take(std::size_t length) {
        const std::string_view taken = left_.substr(0, length);
        left_.remove_prefix(length);
        return taken;
    }

    std::string_view left_;
};

/// Builds a binary message in the same forms.
class ByteWriter {
public:
    const std::string& bytes() const { return bytes_; }

    template <std::integral Number>
    ByteWriter& write(Number value) {
        for (std::size_t shift = 8 * sizeof(Number); shift > 0;) {
            shift -= 8;
            bytes_ += static_cast<char>(static_cast<std::uint64_t>(value) >> shift);
        }
        return *this;
    }

    ByteWriter& writeBytes(std::string_view bytes);
    /// Zero bytes fill the field; what doesn't fit into it is cut.
    ByteWriter& writeText(std::string_view text, std::size_t width);
    ByteWriter& writeCounted(std::string_view bytes);

private:
    std::string bytes_;
};

}  // namespace quenor
