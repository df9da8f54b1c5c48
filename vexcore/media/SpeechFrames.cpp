#include "vexcore/media/SpeechFrames.h"

#include <cstdint>

namespace vexcore {

bool SpeechFrames::encode(const char* input, int inputLength, char* output, int& outputLength, const Encode& one) {
    if (input == nullptr || output == nullptr || inputLength <= 0 || outputLength <= 0) return false;
    const std::int64_t frames = (static_cast<std::int64_t>(pending_.size()) + inputLength) / samples_;
    if (frames * coded_ > outputLength) return false;

    pending_.append(input, static_cast<std::size_t>(inputLength));
    const char* samples = pending_.data();
    bool coded = true;
    for (std::int64_t i = 0; i < frames; ++i, samples += samples_) {
        coded = coded && one(samples, output + i * coded_);
    }
    pending_.erase(0, static_cast<std::size_t>(frames * samples_));
    if (coded) outputLength = static_cast<int>(frames) * coded_;
    return coded;
}

}  // namespace vexcore
