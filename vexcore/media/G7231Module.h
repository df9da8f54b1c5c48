#pragma once

#include <cstdint>

namespace vexcore {

/// What the module for G.723.1 offers. It is loaded when the first codec is made, since what it needs takes a tenth of
/// a second to load.
struct G7231Module {
    static constexpr int Samples = 240;      ///< of a frame
    static constexpr int SpeechLength = 24;  ///< of a frame at 6.3 kbit/s, as the coder writes them
    static constexpr const char* Entry = "vexcoreG7231Module";

    /// A coder or decoder; null when the library has none.
    void* (*open)(bool encoder);
    void (*close)(void* coder);
    bool (*encode)(void* coder, const std::int16_t* samples, std::uint8_t* frame);
    bool (*decode)(void* coder, const std::uint8_t* frame, int length, std::int16_t* samples);

    /// Null when the module or what it needs isn't installed.
    static const G7231Module* load();
};

}  // namespace vexcore
