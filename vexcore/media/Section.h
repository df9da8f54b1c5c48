#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "dictionary/engine/ByteFields.h"
#include "vexcore/media/Bytes.h"

namespace vexcore {

inline constexpr std::size_t LongestTable = 1024;    ///< of the sections that describe programs
inline constexpr std::size_t LongestSection = 4096;  ///< of private ones

inline std::uint16_t readWord(Bytes bytes, std::size_t at) {
    return static_cast<std::uint16_t>(bytes[at] << 8 | bytes[at + 1]);
}

/// A section with its head and checksum around the body; marks are the upper bits beside the length.
std::string writeSection(std::uint8_t tableId, std::uint8_t marks, std::string_view body);
/// False for another table, for one that announces more than it holds and for a wrong checksum.
bool readSection(Bytes section, std::uint8_t tableId, Bytes& body);

/// Puts the sections of one PID together from its packets.
class SectionCollector {
public:
    /// onSection gets each section, announced length and all, once it is whole.
    void take(Bytes payload, bool unitStart, std::uint8_t counter, const std::function<void(Bytes)>& onSection);

private:
    void append(Bytes bytes, const std::function<void(Bytes)>& onSection);

    std::string pending_;
    bool collecting_ = false;
    std::uint8_t counter_ = 0;
};

}  // namespace vexcore
