#include "vexcore/media/AccessUnits.h"

#include <cstring>

namespace vexcore {

namespace {

using Coding = AccessUnits::Coding;

/// What a part of a stream is, by the bytes behind its start code.
struct Part {
    bool begins = false;   // a new picture, or what is told before one
    bool picture = false;  // holds some of a picture
    bool key = false;
};

constexpr std::size_t Needed = 3;  // of those bytes

Part look(Coding coding, const std::uint8_t* bytes) {
    constexpr unsigned Slice = 1, KeySlice = 5, Information = 6, Delimiter = 9;
    constexpr unsigned FirstKeySlice = 16, LastKeySlice = 23, Sets = 32, Mark = 35, Message = 39;  // of H.265
    constexpr unsigned Picture = 0x00, Sequence = 0xB3, Group = 0xB8;                              // of MPEG-2
    constexpr unsigned Plane = 0xB6, SlicePart = 0xB7, Extension = 0xB8, KeyPlane = 0;             // of MPEG-4
    const unsigned code = bytes[0], type = code & 0x1F;
    switch (coding) {
        case Coding::H264:
            // The first slice of a picture begins at block 0, which is written as a single bit that is set.
            if (type == Slice || type == KeySlice) return {(bytes[1] & 0x80) != 0, true, type == KeySlice};
            return {type >= Information && type <= Delimiter};
        case Coding::H265: {
            const unsigned unit = code >> 1;
            if (unit < Sets) return {(bytes[2] & 0x80) != 0, true, unit >= FirstKeySlice && unit <= LastKeySlice};
            return {unit <= Mark || unit == Message};
        }
        case Coding::Mpeg2:
            if (code == Picture) return {true, true, (bytes[2] >> 3 & 7) == 1};
            return {code == Sequence || code == Group};
        case Coding::Mpeg4:
            if (code == Plane) return {true, true, bytes[1] >> 6 == KeyPlane};
            return {code != SlicePart && code != Extension};
        default:
            return {};
    }
}

/// Whether that start code tells of pictures in this coding, and means nothing in the others.
bool marks(Coding coding, unsigned code) {
    switch (coding) {
        case Coding::H264:
            return code < 0x80 && ((code & 0x1F) == 7 || (code & 0x1F) == 9);
        case Coding::H265:
            return code == 0x40 || code == 0x42 || code == 0x46;
        case Coding::Mpeg2:
            return code == 0xB3 || code == 0xB8;
        case Coding::Mpeg4:
            return code == 0xB0 || code == 0xB6;
        default:
            return false;
    }
}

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

Coding AccessUnits::recognise(Bytes bytes, Coding announced) {
    std::size_t from = 0;
    while (const std::optional<std::size_t> code = findCode(bytes, from)) {
        if (*code + 3 >= bytes.size()) break;
        for (const Coding coding : {Coding::H264, Coding::H265, Coding::Mpeg2, Coding::Mpeg4}) {
            const bool possible = announced == Coding::Unknown || announced == coding;
            if (possible && marks(coding, bytes[*code + 3])) return coding;
        }
        from = *code + 3;
    }
    return Coding::Unknown;
}

std::optional<std::size_t> AccessUnits::findNext(Bytes stream) {
    while (const std::optional<std::size_t> code = findCode(stream, searched_)) {
        if (*code + 3 + Needed > stream.size()) {
            searched_ = *code;
            return std::nullopt;
        }
        const Part part = look(coding_, stream.data() + *code + 3);
        if (hasPicture_ && part.begins) {
            const bool longCode =
                (coding_ == Coding::H264 || coding_ == Coding::H265) && *code > 0 && stream[*code - 1] == 0;
            return longCode ? *code - 1 : *code;
        }
        hasPicture_ = hasPicture_ || part.picture;
        isKey_ = isKey_ || part.key;
        searched_ = *code + 3;
    }
    if (stream.size() > searched_ + 2) searched_ = stream.size() - 2;
    return std::nullopt;
}

}  // namespace vexcore
