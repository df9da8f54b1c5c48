#include "base/xml/MaskSecrets.h"

#include <algorithm>

namespace quenor {
namespace {

constexpr std::string_view blanks = " \t\r\n";

bool isNameCharacter(char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_';
}

bool endsWithOneOf(std::span<const std::string_view> names, std::string_view text) {
    text = text.substr(0, text.find_last_not_of(blanks) + 1);
    const auto start = std::find_if_not(text.rbegin(), text.rend(), isNameCharacter).base();
    return std::ranges::find(names, std::string_view(start, text.end())) != names.end();
}

}  // namespace

// The text may be damaged, so every "=" counts, wherever it stands, and a value without an end goes to the end.
std::string maskSecrets(std::string_view xml, std::span<const std::string_view> names) {
    std::string masked;
    for (std::size_t equals; (equals = xml.find('=')) != std::string_view::npos;) {
        const bool secret = endsWithOneOf(names, xml.substr(0, equals));
        masked += xml.substr(0, equals + 1);
        xml.remove_prefix(equals + 1);
        if (!secret) continue;

        xml.remove_prefix(std::min(xml.find_first_not_of(blanks), xml.size()));
        const bool quoted = xml.starts_with('"') || xml.starts_with('\'');
        const std::size_t end = quoted ? xml.find(xml[0], 1) : xml.find_first_of(" \t\r\n/>");
        masked += "\"***\"";
        xml.remove_prefix(std::min(end, xml.size() - quoted) + quoted);
    }
    return masked.append(xml);
}

}  // namespace quenor
