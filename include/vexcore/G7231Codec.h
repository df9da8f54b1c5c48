#pragma once

#include <memory>

#include "vexcore/IAudioCodec.h"

namespace vexcore {

/// G.723.1: 240 samples of 16 bits, 8,000 a second, become a frame of 24 bytes. Samples that don't fill a frame wait
/// for the next call. It needs the Debian package libavcodec59; without it both calls return false.
class VEXCORE_API G7231Codec : public IAudioCodec {
public:
    G7231Codec();
    ~G7231Codec() override;
    G7231Codec(const G7231Codec&) = delete;
    G7231Codec& operator=(const G7231Codec&) = delete;

    bool encode(const char* input, int inputLength, char* output, int& outputLength) override;
    /// Takes frames of every kind: 24, 20, 4 and 1 bytes. When it fails, outputLength tells what was decoded before.
    bool decode(const char* input, int inputLength, char* output, int& outputLength) override;

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
