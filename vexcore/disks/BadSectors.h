#pragma once

#include <cstdint>
#include <span>

namespace vexcore {

class DiskFile;

/// Reads as the file does, but passes over a few bad sectors: their bytes get the value `lost`. Where a disk is gone or
/// a larger part of it, it fails.
std::int64_t readAround(DiskFile& file, std::span<std::uint8_t> buffer, std::int64_t offset, std::uint8_t lost);

}  // namespace vexcore
