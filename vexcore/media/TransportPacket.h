#pragma once

#include <cstdint>
#include <optional>

#include "vexcore/media/Bytes.h"

namespace vexcore {

inline constexpr std::size_t PacketSize = 188;
inline constexpr std::uint8_t SyncByte = 0x47;

/// The fields of one packet of a transport stream; it points into the packet's own bytes.
struct TransportPacket {
    std::uint16_t pid = 0;
    std::uint8_t counter = 0;
    bool unitStart = false;
    Bytes adaptation;  ///< the flags and what follows them
    Bytes payload;

    bool discontinuity() const { return (flags() & 0x80) != 0; }
    bool randomAccess() const { return (flags() & 0x40) != 0; }
    std::optional<std::uint64_t> clock() const;
    Bytes privateData() const;

    /// False for one that a receiver marked as damaged and for one with impossible lengths.
    static bool parse(const std::uint8_t* bytes, TransportPacket& packet);

private:
    unsigned flags() const { return adaptation.empty() ? 0 : adaptation[0]; }
    bool hasClock() const { return (flags() & 0x10) != 0 && adaptation.size() >= 7; }
};

/// The 33 bits of a clock reference; what else stands in its six bytes stays as it is.
std::uint64_t readClock(const std::uint8_t* bytes);
void writeClock(std::uint8_t* bytes, std::uint64_t time);

/// Where packets begin: the first place that 60 of them in a row follow. No place is found in fewer bytes than that.
inline constexpr std::size_t PacketSearchLength = 60 * PacketSize;
std::optional<std::size_t> findPackets(Bytes bytes);

}  // namespace vexcore
