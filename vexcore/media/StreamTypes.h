#pragma once

#include <cstdint>

namespace vexcore {

/// How a stream of some encoder type is announced in transport streams.
struct StreamType {
    int encoderType;
    std::uint8_t streamId;  ///< of the first such stream: 0xE0 video, 0xC0 sound
    std::uint8_t type;
    const char* name;
    bool isVideo() const { return streamId == 0xE0; }
};

/// Null for an encoder type that has no place in a transport stream.
const StreamType* findStreamType(int encoderType);
/// The encoder type behind an announced stream type; 255 when nobody here knows it.
int findEncoderType(std::uint8_t type);
/// The one number for all that are coded alike: what a stream gives back when this goes into it.
int usualEncoderType(int encoderType);
/// How a stream of that encoder type is called in what the packager writes.
const char* streamName(int encoderType);

}  // namespace vexcore
