#include "vexcore/media/AccessUnits.h"

#include <cstring>

namespace vexcore {

namespace {

constexpr unsigned Slice = 1, KeySlice = 5, Information = 6, Sequence = 7, Delimiter = 9;

/// Where the next 00 00 01 begins, or nothing.
std::optional<std::size_t> findCode(Bytes stream, std::size_t from) {
    for (std::size_t at = from + 2; at < stream.size(); ++at) {
        const void* found = std::memchr(stream.data() + at, 1, stream.size() - at);
        if (found == nullptr) break;
        at = static_cast<std::size_t>(static_cast<const std::uint8_t*>(found) - stream.data());
        if (stream[at - 1] == 0 && stream[at - 2] == 0) return at - 2;
    }
    return std::nullopt;
}

}  // namespace

bool AccessUnits::occurIn(Bytes bytes) {
    std::size_t from = 0;
    while (const std::optional<std::size_t> code = findCode(bytes, from)) {
        if (*code + 3 >= bytes.size()) return false;
        const unsigned unit = bytes[*code + 3];
        if (unit < 0x80 && ((unit & 0x1F) == Delimiter || (unit & 0x1F) == Sequence)) return true;
        from = *code + 3;
    }
    return false;
}

std::optional<std::size_t> AccessUnits::findNext(Bytes stream) {
    while (const std::optional<std::size_t> code = findCode(stream, searched_)) {
        if (*code + 4 >= stream.size()) {
            searched_ = *code;
            return std::nullopt;
        }
        const unsigned type = stream[*code + 3] & 0x1F;
        const bool slice = type == Slice || type == KeySlice;
        // The first slice of a picture begins at block 0, which is written as a single bit that is set.
        const bool begins = slice ? (stream[*code + 4] & 0x80) != 0 : type >= Information && type <= Delimiter;
        if (hasPicture_ && begins) return *code > 0 && stream[*code - 1] == 0 ? *code - 1 : *code;
        hasPicture_ = hasPicture_ || slice;
        isKey_ = isKey_ || type == KeySlice;
        searched_ = *code + 3;
    }
    if (stream.size() > searched_ + 2) searched_ = stream.size() - 2;
    return std::nullopt;
}

}  // namespace vexcore
