#include "base/xml/XmlLimits.h"

#include <algorithm>
#include <cstddef>

#include "base/Settings.h"

namespace quenor {
namespace {

/// Behind the next occurrence of mark, or the end of the text.
std::size_t behind(std::string_view text, std::size_t from, std::string_view mark) {
    const std::size_t found = text.find(mark, from);
    return found == std::string_view::npos ? text.size() : found + mark.size();
}

/// The closing ">" of a start tag; one inside a quoted value doesn't count.
std::size_t endOfTag(std::string_view text, std::size_t from) {
    char quote = 0;
    char last = 0;
    for (std::size_t i = from; i < text.size(); ++i) {
        const char c = text[i];
        if (quote != 0) {
            if (c == quote) quote = 0;
        } else if (c == '>') {
            return i;
        } else if ((c == '"' || c == '\'') && last == '=') {
            quote = c;
        }
        if (c != ' ' && c != '\t' && c != '\r' && c != '\n') last = c;
    }
    return text.size();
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
    for (std::size_t at = text.find('<'); at < text.size(); at = text.find('<', at)) {
        const std::string_view rest = text.substr(at);
        if (rest.starts_with("<!--")) {
            at = behind(text, at + 4, "-->");
        } else if (rest.starts_with("<![CDATA[")) {
            at = behind(text, at, "]]>");
        } else if (rest.starts_with("</")) {
            if (depth > 0) --depth;
            at = behind(text, at, ">");
        } else if (startsName(text, at + 1)) {
            const std::size_t end = endOfTag(text, at + 1);
            if (++elements > settings.xmlElements || ++depth > settings.xmlDepth) return false;
            if (end < text.size() && text[end - 1] == '/') --depth;
            at = end;
        } else {
            const std::size_t end = behind(text, at, ">");
            // With a ">" inside quotes the parser might see another end than we do.
            const std::string_view tag = text.substr(at, end - at);
            if (std::count(tag.begin(), tag.end(), '"') % 2 != 0 || std::count(tag.begin(), tag.end(), '\'') % 2 != 0) {
                return false;
            }
            at = end;
        }
    }
    return true;
}

}  // namespace quenor
