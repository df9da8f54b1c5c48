#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "tests/TempFolder.h"
#include "vexcore/media/Bytes.h"

namespace vexcore {

/// A frame as an independent program reports it, or as ours came out.
struct FrameMark {
    std::int64_t time = 0;  // 90 kHz, when to decode it
    std::size_t size = 0;
    bool key = false;
    std::uint32_t checksum = 0;
    bool operator==(const FrameMark&) const = default;
};
void PrintTo(const FrameMark& frame, std::ostream* out);

std::uint32_t adler32(Bytes bytes);

std::string readFile(const std::string& path);
void writeFile(const std::string& path, const std::string& bytes);

/// Runs ffmpeg with these arguments; a failure fails the test.
void ffmpeg(const std::string& arguments);
/// The frames of a file's first stream of that kind ("v" or "a"), as ffprobe sees them.
std::vector<FrameMark> probe(const std::string& path, const std::string& kind);

/// The arguments that make three seconds of moving picture with sound. Some key frames are larger than 64 KB.
std::string clip(const std::string& more = "");

/// Hands the bytes over in pieces of that size; 0 makes them random.
void forEachPiece(const std::string& bytes, std::size_t size, const std::function<void(Bytes)>& use);

}  // namespace vexcore
