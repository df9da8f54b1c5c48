#pragma once

#include <functional>
#include <string>

namespace vexcore {

/// Hands sound to a coder in whole frames; what doesn't fill one waits for the next call.
class SpeechFrames {
public:
    /// Lengths in bytes: of a frame's samples and of the frame once it is coded.
    SpeechFrames(int samples, int coded) : samples_(samples), coded_(coded) {}

    using Encode = std::function<bool(const char* samples, char* coded)>;
    /// False, and nothing changes, without room for all that can be coded. outputLength becomes what was written.
    bool encode(const char* input, int inputLength, char* output, int& outputLength, const Encode& one);

private:
    int samples_;
    int coded_;
    std::string pending_;
};

}  // namespace vexcore
