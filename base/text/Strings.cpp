#include "base/text/Strings.h"

#include <algorithm>
#include <cstddef>

namespace quenor {

constexpr auto none = std::string_view::npos;

bool cutFirst(std::string_view& text, std::string_view separator, std::string_view& head) {
    const std::size_t found = separator.empty() ? none : text.find(separator);
    if (found == none) return false;
    head = text.substr(0, found);
    text.remove_prefix(found + separator.size());
    return true;
}

void splitString(std::string_view text, std::vector<std::string>& pieces, std::string_view separator) {
    if (text.empty()) return;
    std::string_view head;
    while (cutFirst(text, separator, head)) pieces.emplace_back(head);
    pieces.emplace_back(text);
}

std::string_view trimEnds(std::string_view text, std::string_view characters, bool left, bool right) {
    if (right) text = text.substr(0, text.find_last_not_of(characters) + 1);
    if (left) text.remove_prefix(std::min(text.find_first_not_of(characters), text.size()));
    return text;
}

std::string trimString(std::string_view text, std::string_view characters) {
    std::string result(text);
    std::erase(result, '\r');
    return std::string(trimEnds(result, characters));
}

bool parseKeyValueLine(std::string_view line, std::string& key, std::string& value) {
    const std::size_t equals = line.find('=');
    if (line.starts_with('#') || equals == none) return false;
    key = trimString(line.substr(0, equals), " ");
    value = trimString(line.substr(equals + 1), " ");
    return true;
}

bool appendKeyValueLine(std::string& text, std::string_view key, std::string_view value) {
    if (key.empty()) return false;
    text.append(key).append("=").append(value).append("\n");
    return true;
}

std::string getKeyValue(std::string_view text, std::string_view key) {
    std::vector<std::string> lines;
    splitString(text, lines, "\n");
    std::string found;
    std::string value;
    for (const std::string& line : lines) {
        if (parseKeyValueLine(line, found, value) && found == key) return value;
    }
    return "";
}

void stripComments(std::string& text) {
    for (std::size_t at = text.find('#'); at != none; at = text.find('#', at)) {
        text.erase(at, std::min(text.find('\n', at), text.size()) - at);
    }
}

void removeBlanks(std::string& text) { std::erase(text, ' '); }
void removeTabs(std::string& text) { std::erase(text, '\t'); }

std::string textAfter(std::string_view text, std::string_view needle) {
    const std::size_t found = text.find(needle);
    return found == none ? "" : std::string(text.substr(found + needle.size()));
}

bool isDigits(std::string_view text) { return text.find_first_not_of("0123456789") == none; }

bool isBalanced(std::string_view text, std::string_view opening, std::string_view closing) {
    std::size_t open = text.find(opening);
    std::size_t close = text.find(closing);
    while (open < close && close != none) {
        const std::size_t nextOpen = text.find(opening, open + 1);
        const std::size_t nextClose = text.find(closing, close + 1);
        if (nextOpen < close || nextClose < nextOpen) return false;
        if (nextOpen == none) return true;
        open = nextOpen;
        close = nextClose;
    }
    return false;
}

std::string transformString(std::string& text, char (*change)(char)) {
    std::transform(text.begin(), text.end(), text.begin(), change);
    return text;
}

std::string toLowerString(std::string& text) { return transformString(text, toLowerChar); }
std::string toUpperString(std::string& text) { return transformString(text, toUpperChar); }

bool equalsIgnoreCase(std::string_view a, std::string_view b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return toUpperChar(x) == toUpperChar(y); });
}

}  // namespace quenor
