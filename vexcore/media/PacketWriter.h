#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "vexcore/AVDataEX.h"
#include "vexcore/media/Bytes.h"
#include "vexcore/media/TransportPacket.h"

namespace vexcore {

/// Writes the packets of one PID into memory that is large enough; every call returns the place behind what it wrote.
class PacketWriter {
public:
    explicit PacketWriter(std::uint16_t pid) : pid_(pid) {}
    std::uint16_t pid() const { return pid_; }

    static std::size_t countSection(const std::string& section);
    std::uint8_t* writeSection(const std::string& section, bool priority, std::uint8_t* out);

    /// How much of a frame its first packet holds beside the heads.
    static std::size_t firstRoom(const AVStreamDescription& frame);
    std::uint8_t* writeFirst(std::uint8_t streamId, const AVStreamDescription& frame, std::span<const DataInfo> pieces,
                             std::uint8_t* out);

    static std::size_t countRest(std::size_t length);
    std::uint8_t* writeRest(Bytes rest, bool priority, std::uint8_t* out);

private:
    std::uint8_t* writeHead(bool unitStart, bool priority, bool adaptation, std::uint8_t* out);

    std::uint16_t pid_;
    std::uint8_t counter_ = 0;
};

}  // namespace vexcore
