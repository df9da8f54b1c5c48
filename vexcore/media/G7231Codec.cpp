/*
 * Codes and decodes G.723.1 through the functions of a module that is loaded at run time. State
 * opens one coder for each direction and keeps them for the codec's life; without the module both
 * are null and each call returns false. Encoding goes through SpeechFrames, while decode walks the
 * frames itself, because their lengths vary.
 */
#include "vexcore/G7231Codec.h"

#include <cstring>

#include "vexcore/media/G7231Module.h"
#include "vexcore/media/SpeechFrames.h"

namespace vexcore {

namespace {

constexpr int SoundLength = G7231Module::Samples * 2;

/// The first byte of a frame tells its kind: speech at two rates, noise, nothing.
int frameLength(char firstByte) {
    constexpr int Lengths[] = {24, 20, 4, 1};
    // The lowest two bits choose: a first byte ending in binary 10 begins a frame of 4 bytes.
    return Lengths[firstByte & 3];
}

struct Close {
    // load can't be null here: a coder exists after the module was found, and unique_ptr doesn't
    // call this for a null one.
    void operator()(void* coder) const { G7231Module::load()->close(coder); }
};
using Coder = std::unique_ptr<void, Close>;

Coder open(bool encoder) {
    const G7231Module* module = G7231Module::load();
    return Coder(module == nullptr ? nullptr : module->open(encoder));
}

}  // namespace

struct G7231Codec::State {
    Coder encoder = open(true);
    Coder decoder = open(false);
    SpeechFrames frames{SoundLength, G7231Module::SpeechLength};
};

G7231Codec::G7231Codec() : state_(std::make_unique<State>()) {}
G7231Codec::~G7231Codec() = default;

bool G7231Codec::encode(const char* input, int inputLength, char* output, int& outputLength) {
    if (state_->encoder == nullptr) return false;
    return state_->frames.encode(input, inputLength, output, outputLength, [this](const char* sound, char* coded) {
        std::int16_t samples[G7231Module::Samples];
        std::memcpy(samples, sound, sizeof samples);
        return G7231Module::load()->encode(state_->encoder.get(), samples, reinterpret_cast<std::uint8_t*>(coded));
    });
}

bool G7231Codec::decode(const char* input, int inputLength, char* output, int& outputLength) {
    if (state_->decoder == nullptr || input == nullptr || output == nullptr || inputLength <= 0 || outputLength <= 0) {
        return false;
    }
    const int room = outputLength;
    std::memset(output, 0, static_cast<std::size_t>(room));
    // Counts up with each decoded frame, so after a failure it tells how much sound lies in
    // output.
    outputLength = 0;
    while (inputLength > 0) {
        const int length = frameLength(*input);
        std::int16_t samples[G7231Module::Samples];
        // Both limits are checked before the decoder runs, so that a cut-off frame isn't read past
        // its end. 28 bytes holding frames of 24 and 4 need room for 2 * 480 = 960.
        if (length > inputLength || room - outputLength < SoundLength ||
            !G7231Module::load()->decode(state_->decoder.get(), reinterpret_cast<const std::uint8_t*>(input), length,
                                         samples)) {
            return false;
        }
        std::memcpy(output + outputLength, samples, sizeof samples);
        outputLength += SoundLength;
        input += length;
        inputLength -= length;
    }
    return true;
}

}  // namespace vexcore
