#pragma once

#include "platform/Export.h"

namespace vexcore {

/// Turns sound into the form in which it travels and back. outputLength is the room in output and becomes what was
/// used.
class VEXCORE_API IAudioCodec {
public:
    virtual ~IAudioCodec() = default;
    virtual bool encode(const char* input, int inputLength, char* output, int& outputLength) = 0;
    virtual bool decode(const char* input, int inputLength, char* output, int& outputLength) = 0;
};

}  // namespace vexcore
