#pragma once

#include <string>
#include <string_view>

namespace quenor {

// User names, passwords and other secret texts travel to devices enciphered, under a key that both sides hold
// (Settings::passwordFieldKey). Without a key of 36 characters both calls give false, and so does a text that can't be
// deciphered; the output then stays. An empty text stays empty.

bool hasPasswordFieldKey();

bool encodePasswordField(const std::string& plain, std::string& encoded);
bool decodePasswordField(const std::string& encoded, std::string& plain);

/// The stream cipher RC4; the same call enciphers and deciphers. The key must not be empty.
std::string rc4Crypt(std::string_view key, std::string_view data);

}  // namespace quenor
