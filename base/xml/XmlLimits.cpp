#include "base/xml/XmlLimits.h"

#include <algorithm>
#include <cstddef>

#include "base/Settings.h"

namespace quenor {
namespace {

// The parser must never see an element where we see none. Where it has ways of its own to tell where something ends, a
// text that makes use of them is refused; none of those is well-formed.

constexpr std::size_t none = std::string_view::npos;
constexpr std::string_view blanks = " \t\n\v\f\r";

// It looks for each new attribute among all before it, so a few ten thousand in one element would keep it busy for
// long.
constexpr int attributesPerElement = 256;

/// Behind the next occurrence of mark, or the end of the text.
std::size_t behind(std::string_view text, std::size_t from, std::string_view mark) {
    const std::size_t found = text.find(mark, from);
    return found == none ? text.size() : found + mark.size();
}

/// From an "&#" without its number the parser jumps to the next semicolon, over whatever stands between.
bool hasBrokenReference(std::string_view text) {
    for (std::size_t at = text.find("&#"); at != none; at = text.find("&#", at)) {
        at += text.substr(at + 2).starts_with('x') ? 3 : 2;
        at = text.find_first_not_of("0123456789ABCDEFabcdef", at);
        if (at == none || text[at] != ';') return true;
    }
    return false;
}

/// The ">" that closes a start tag, or none.
std::size_t endOfTag(std::string_view text, std::size_t at) {
    char last = 0;
    int attributes = 0;
    for (; at < text.size(); ++at) {
        const char c = text[at];
        if (c == '>') return at;
        if (c == '=' && ++attributes > attributesPerElement) return none;
        if (c == '"' || c == '\'') {
            const std::size_t closing = text.find(c, at + 1);
            if (last != '=' || closing == none) return none;
            if (hasBrokenReference(text.substr(at, closing - at))) return none;
            at = closing;
        }
        if (blanks.find(c) == none) last = c;
    }
    return none;
}

/// In a declaration the parser knows a quote only behind some names. Without blanks in quotes that makes no difference.
bool isPlainDeclaration(std::string_view text) {
    char quote = 0;
    for (const char c : text) {
        if (c == quote) {
            quote = 0;
        } else if (quote != 0) {
            if (c <= ' ' || c == '&') return false;
        } else if (c == '"' || c == '\'') {
            quote = c;
        }
    }
    return quote == 0;
}

bool startsName(std::string_view text, std::size_t at) {
    if (at >= text.size()) return false;
    const unsigned char c = static_cast<unsigned char>(text[at]);
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || c >= 127;
}

}  // namespace

bool isWithinXmlLimits(std::string_view text, const Settings& settings) {
    if (text.size() > settings.xmlBytes) return false;
    std::size_t elements = 0;
    std::size_t depth = 0;
    std::size_t at = 0;
    for (std::size_t tag = text.find('<'); tag != none; tag = text.find('<', at)) {
        if (hasBrokenReference(text.substr(at, tag - at))) return false;
        const std::string_view rest = text.substr(tag);
        if (rest.starts_with("<!--")) {
            at = behind(text, tag + 4, "-->");
        } else if (rest.starts_with("<![CDATA[")) {
            at = behind(text, tag, "]]>");
        } else if (startsName(text, tag + 1)) {
            at = endOfTag(text, tag + 1);
            if (at == none || ++elements > settings.xmlElements || ++depth > settings.xmlDepth) return false;
            if (text[at - 1] == '/') --depth;
        } else {
            at = behind(text, tag, ">");
            if (rest.starts_with("<?") && !isPlainDeclaration(text.substr(tag, at - tag))) return false;
            if (rest.starts_with("</") && depth > 0) --depth;
        }
    }
    return true;
}

}  // namespace quenor
