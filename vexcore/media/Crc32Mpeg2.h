#pragma once

#include <cstddef>
#include <cstdint>

namespace vexcore {

/// The checksum of sections in transport streams and of index files.
class Crc32Mpeg2 {
public:
    /// Over bytes that end with their own checksum it is 0.
    static std::uint32_t compute(const void* data, std::size_t length);
};

}  // namespace vexcore
