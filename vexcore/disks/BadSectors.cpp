#include "vexcore/disks/BadSectors.h"

#include <algorithm>
#include <cerrno>

#include "vexcore/disks/Disk.h"

namespace vexcore {
namespace {

constexpr std::int64_t Block = 4096;  // the least that the system reads
constexpr int MostLost = 16;          // blocks, as a disk tries for seconds to read each

}  // namespace

std::int64_t readAround(DiskFile& file, std::span<std::uint8_t> buffer, std::int64_t offset, std::uint8_t lost) {
    errno = 0;  // a file on a server leaves there what was before
    const std::int64_t count = file.read(buffer.data(), buffer.size(), offset);
    if (count >= 0 || errno != EIO) return count;  // a share that has gone would be waited for at each block
    const std::int64_t end = std::min<std::int64_t>(file.length(), offset + static_cast<std::int64_t>(buffer.size()));
    int blocks = 0, lostBlocks = 0;
    for (std::int64_t place = offset, next; place < end; place = next) {
        next = std::min((place / Block + 1) * Block, end);
        const std::span<std::uint8_t> block = buffer.subspan(place - offset, next - place);
        ++blocks;
        if (file.read(block.data(), block.size(), place) >= 0) continue;
        if (++lostBlocks > MostLost) return -1;
        std::ranges::fill(block, lost);
    }
    // A short read may lie within a bad sector.
    const auto isReadable = [&](std::int64_t place) {
        std::uint8_t byte = 0;
        return place >= 0 && file.read(&byte, 1, place) == 1;
    };
    const bool isThere =
        lostBlocks < blocks || isReadable((end + Block - 1) / Block * Block) || isReadable(offset / Block * Block - 1);
    return isThere ? end - offset : -1;
}

}  // namespace vexcore
