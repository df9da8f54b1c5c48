#include "base/text/Base64.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace quenor {
namespace {

constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

/// Hands a result to a caller's buffer that also has room for extra bytes.
int hand(const std::string& result, int extra, char* destination, int& size) {
    const int needed = static_cast<int>(result.size()) + extra;
    const bool fits = size >= needed;
    size = fits ? static_cast<int>(result.size()) : needed;
    if (!fits) return -16;
    std::copy_n(result.c_str(), needed, destination);
    return 0;
}

}  // namespace

std::string base64Encode(std::string_view bytes) {
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (std::size_t i = 0; i < bytes.size(); i += 3) {
        const std::string_view group = bytes.substr(i, 3);
        std::uint32_t bits = 0;
        for (std::size_t k = 0; k < 3; ++k) {
            bits = bits << 8 | (k < group.size() ? static_cast<unsigned char>(group[k]) : 0u);
        }
        for (std::size_t k = 0; k < 4; ++k) text += k <= group.size() ? alphabet[bits >> (18 - 6 * k) & 63] : '=';
    }
    return text;
}

int base64Decode(std::string_view text, std::string& bytes) {
    std::string result;
    std::uint32_t bits = 0;
    int letters = 0;
    int pads = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (c == '\n' || (c == '\r' && text.substr(i + 1).starts_with('\n'))) continue;
        const std::size_t value = alphabet.find(c);
        if (c == '=' ? ++pads > 2 : value == std::string_view::npos || pads > 0) return -18;
        if (c == '=') continue;
        bits = bits << 6 | static_cast<std::uint32_t>(value);
        // The first letter of a group completes no byte, each further one does.
        if (const int place = letters++ % 4; place > 0) result += static_cast<char>(bits >> (6 - 2 * place));
    }
    if (letters % 4 == 1) return -18;
    bytes = std::move(result);
    return 0;
}

int base64Encode(const char* source, int length, char* destination, int& size) {
    if (source == nullptr || destination == nullptr || length < 0) return -4;
    return hand(base64Encode({source, static_cast<std::size_t>(length)}), 1, destination, size);
}

int base64Decode(const char* source, int length, char* destination, int& size) {
    if (source == nullptr || destination == nullptr || length < 0) return -4;
    std::string bytes;
    const int result = base64Decode({source, static_cast<std::size_t>(length)}, bytes);
    return result != 0 ? result : hand(bytes, 0, destination, size);
}

}  // namespace quenor
