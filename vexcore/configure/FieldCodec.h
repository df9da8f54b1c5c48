#pragma once

#include <string>

namespace vexcore {

// User names and passwords in the settings of devices of the older generation: a marker, and behind it the text
// enciphered under Settings::passwordFieldKey, as Base64. What has no marker is plain. A failure leaves the output as
// it was.

bool isEncoded(const std::string& text);
/// False without a key of 36 characters.
bool encodeText(const std::string& plain, std::string& encoded);
/// False also for a text that is damaged behind its marker.
bool decodeText(const std::string& encoded, std::string& plain);

}  // namespace vexcore
