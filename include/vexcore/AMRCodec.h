#pragma once

#include <memory>

#include "vexcore/IAudioCodec.h"

namespace vexcore {

/// AMR narrow-band at 6.7 kbit/s: 160 samples of 16 bits, 8,000 a second, become a frame of 18 bytes. Samples that
/// don't fill a frame wait for the next call.
class VEXCORE_API AMRCodec : public IAudioCodec {
public:
    AMRCodec();
    ~AMRCodec() override;
    AMRCodec(const AMRCodec&) = delete;
    AMRCodec& operator=(const AMRCodec&) = delete;

    bool encode(const char* input, int inputLength, char* output, int& outputLength) override;
    /// What doesn't fill a frame at the end is ignored.
    bool decode(const char* input, int inputLength, char* output, int& outputLength) override;

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
