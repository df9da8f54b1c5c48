#include "vexcore/AMRCodec.h"

#include <opencore-amrnb/interf_dec.h>
#include <opencore-amrnb/interf_enc.h>

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "vexcore/media/SpeechFrames.h"

namespace vexcore {

namespace {

constexpr int Samples = 160, SoundLength = Samples * 2, CodedLength = 18;
constexpr int LongestCoded = 32;  // of any mode: the library reads as much as the frame's first byte says

}  // namespace

struct AMRCodec::State {
    std::unique_ptr<void, void (*)(void*)> encoder{Encoder_Interface_init(0), Encoder_Interface_exit};
    std::unique_ptr<void, void (*)(void*)> decoder{Decoder_Interface_init(), Decoder_Interface_exit};
    SpeechFrames frames{SoundLength, CodedLength};
};

AMRCodec::AMRCodec() : state_(std::make_unique<State>()) {}
AMRCodec::~AMRCodec() = default;

bool AMRCodec::encode(const char* input, int inputLength, char* output, int& outputLength) {
    if (state_->encoder == nullptr) return false;
    return state_->frames.encode(input, inputLength, output, outputLength, [this](const char* sound, char* coded) {
        std::int16_t samples[Samples];
        std::memcpy(samples, sound, sizeof samples);
        unsigned char frame[LongestCoded] = {};
        Encoder_Interface_Encode(state_->encoder.get(), MR67, samples, frame, 0);
        std::copy_n(frame, CodedLength, coded);
        return true;
    });
}

bool AMRCodec::decode(const char* input, int inputLength, char* output, int& outputLength) {
    if (state_->decoder == nullptr || input == nullptr || output == nullptr || inputLength <= 0 || outputLength <= 0) {
        return false;
    }
    const int frames = inputLength / CodedLength;
    if (outputLength / SoundLength < frames) return false;
    for (int i = 0; i < frames; ++i) {
        unsigned char frame[LongestCoded] = {};
        std::copy_n(input + i * CodedLength, CodedLength, frame);
        std::int16_t samples[Samples] = {};
        Decoder_Interface_Decode(state_->decoder.get(), frame, samples, 0);
        std::memcpy(output + i * SoundLength, samples, sizeof samples);
    }
    outputLength = frames * SoundLength;
    return true;
}

}  // namespace vexcore
