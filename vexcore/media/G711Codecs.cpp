/*
 * Runs the G.711 functions over whole buffers for the two codec classes. The four methods differ
 * in the function they hand to convert, whose parameter and result types give the sizes: encoding
 * turns 320 bytes into 160, decoding 160 into 320. outputLength comes in as the room and goes out
 * as the bytes written.
 */
#include <cstring>

#include "vexcore/G711_ALAW_Codec.h"
#include "vexcore/G711_ULAW_Codec.h"
#include "vexcore/media/G711.h"

namespace vexcore {

namespace {

/// Turns each value of one kind into one of the other; false, and nothing happens, without room for all of them.
template <typename To, typename From>
bool convert(To (*one)(From), const char* input, int inputLength, char* output, int& outputLength) {
    constexpr int Size = sizeof(From);
    // An odd number of bytes can't be whole 16-bit samples and is refused.
    if (input == nullptr || output == nullptr || inputLength <= 0 || inputLength % Size != 0) return false;
    const int count = inputLength / Size;
    // Divides the room instead of multiplying count, which could overflow for a long input.
    if (outputLength / static_cast<int>(sizeof(To)) < count) return false;
    for (int i = 0; i < count; ++i) {
        From from;
        // Copied, since a char buffer needn't be aligned for 16-bit values.
        std::memcpy(&from, input + i * Size, Size);
        const To to = one(from);
        std::memcpy(output + i * static_cast<int>(sizeof to), &to, sizeof to);
    }
    outputLength = count * static_cast<int>(sizeof(To));
    return true;
}

}  // namespace

bool G711_ALAW_Codec::encode(const char* input, int inputLength, char* output, int& outputLength) {
    return convert(encodeALaw, input, inputLength, output, outputLength);
}
bool G711_ALAW_Codec::decode(const char* input, int inputLength, char* output, int& outputLength) {
    return convert(decodeALaw, input, inputLength, output, outputLength);
}
bool G711_ULAW_Codec::encode(const char* input, int inputLength, char* output, int& outputLength) {
    return convert(encodeULaw, input, inputLength, output, outputLength);
}
bool G711_ULAW_Codec::decode(const char* input, int inputLength, char* output, int& outputLength) {
    return convert(decodeULaw, input, inputLength, output, outputLength);
}

}  // namespace vexcore
