#pragma once

#include <cstdint>
#include <string>

#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {

/// The next frame, or a piece of a transport stream, which has no head of its own; its bytes are the reader's.
int nextStreamFrame(MediaPacketReader& packets, AVPacketHead& head, AVData& frame);

/// A frame as it travels, with the numbers of its packet and of itself.
std::string writeStreamFrame(const AVData& frame, std::uint32_t packetNumber, std::uint32_t sequenceId);

}  // namespace vexcore
