#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace quenor {

/// Raw bytes in a place for so many, all of which a caller may read: zeros stand behind them.
template <int Width>
struct FixedBytes {
    std::int32_t length = 0;
    char bytes[Width + 1] = {};

    /// The source may lie in these very bytes.
    void assign(const char* source, int count) {
        length = std::clamp(count, 0, Width);
        std::memmove(bytes, source, static_cast<std::size_t>(length));
        std::fill(bytes + length, bytes + Width, '\0');
    }
    bool operator==(const FixedBytes& other) const {
        return length == other.length && std::equal(bytes, bytes + length, other.bytes);
    }
    bool operator<(const FixedBytes& other) const {
        return std::lexicographical_compare(bytes, bytes + length, other.bytes, other.bytes + other.length);
    }
};

/// Reaches into such a place whose width only the produced code knows.
struct BytesAccess {
    std::string_view (*get)(const void* place);
    void (*set)(void* place, std::string_view bytes);
};

template <int Width>
inline constexpr BytesAccess bytesAccess{
    [](const void* place) {
        const auto& own = *static_cast<const FixedBytes<Width>*>(place);
        return std::string_view(own.bytes, static_cast<std::size_t>(own.length));
    },
    [](void* place, std::string_view bytes) {
        static_cast<FixedBytes<Width>*>(place)->assign(bytes.data(), static_cast<int>(bytes.size()));
    },
};

}  // namespace quenor
