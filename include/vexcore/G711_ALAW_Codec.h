#pragma once

#include "vexcore/IAudioCodec.h"

namespace vexcore {

/// G.711 by the A-law: a byte for each sample of 16 bits.
class VEXCORE_API G711_ALAW_Codec : public IAudioCodec {
public:
    bool encode(const char* input, int inputLength, char* output, int& outputLength) override;
    bool decode(const char* input, int inputLength, char* output, int& outputLength) override;
};

}  // namespace vexcore
