#pragma once

#include <cstdint>
#include <string>

#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {

/// The next frame, or a piece of a transport stream, which has no head of its own; its bytes are the reader's.
int nextStreamFrame(MediaPacketReader& packets, AVPacketHead& head, AVData& frame);

/// Reads the frame that stands behind a packet's head, however it came.
int readStreamFrame(const AVPacketHead& head, Bytes body, AVData& frame);

/// A frame as it travels, with the numbers of its packet and of itself.
std::string writeStreamFrame(const AVData& frame, std::uint32_t packetNumber, std::uint32_t sequenceId);
/// A piece of a transport stream as it travels.
std::string writeStreamPiece(const AVData& piece, std::uint32_t packetNumber);

}  // namespace vexcore
