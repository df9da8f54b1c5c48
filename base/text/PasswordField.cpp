#include "base/text/PasswordField.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <numeric>
#include <optional>
#include <utility>

#include "base/Settings.h"
#include "base/text/Base64.h"

namespace quenor {
namespace {

/// Devices take the key with its closing zero.
std::optional<std::string> wireKey() {
    if (!hasPasswordFieldKey()) return std::nullopt;
    return Settings::instance().passwordFieldKey + '\0';
}

}  // namespace

bool hasPasswordFieldKey() { return Settings::instance().passwordFieldKey.size() == 36; }

bool encodePasswordField(const std::string& plain, std::string& encoded) {
    if (plain.empty()) {
        encoded.clear();
        return true;
    }
    const auto key = wireKey();
    if (!key) return false;
    encoded = base64Encode(rc4Crypt(*key, plain + '\0'));
    return true;
}

bool decodePasswordField(const std::string& encoded, std::string& plain) {
    if (encoded.empty()) {
        plain.clear();
        return true;
    }
    const auto key = wireKey();
    std::string bytes;
    if (!key || base64Decode(encoded, bytes) != 0) return false;
    bytes = rc4Crypt(*key, bytes);
    plain = bytes.substr(0, bytes.find('\0'));
    return true;
}

std::string rc4Crypt(std::string_view key, std::string_view data) {
    std::array<std::uint8_t, 256> table;
    std::iota(table.begin(), table.end(), std::uint8_t{0});
    std::uint8_t j = 0;
    for (unsigned i = 0; i < table.size(); ++i) {
        j = static_cast<std::uint8_t>(j + table[i] + static_cast<std::uint8_t>(key[i % key.size()]));
        std::swap(table[i], table[j]);
    }
    std::string result(data);
    std::uint8_t i = 0;
    j = 0;
    for (char& c : result) {
        j = static_cast<std::uint8_t>(j + table[++i]);
        std::swap(table[i], table[j]);
        c = static_cast<char>(c ^ table[static_cast<std::uint8_t>(table[i] + table[j])]);
    }
    return result;
}

}  // namespace quenor
