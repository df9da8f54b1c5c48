#include "base/text/StringHelper.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <limits>

#include "base/text/Conversion.h"
#include "base/text/Strings.h"

namespace quenor {

constexpr auto none = std::string::npos;

std::vector<std::string> StringHelper::split(std::string_view separator) {
    return splitLimited(separator, std::numeric_limits<int>::max());
}

std::vector<std::string> StringHelper::splitLimited(std::string_view separator, int maxPieces) {
    std::vector<std::string> pieces;
    if (maxPieces <= 0) return pieces;
    std::string_view rest = text_;
    std::string_view head;
    while (--maxPieces > 0 && cutFirst(rest, separator, head)) pieces.emplace_back(head);
    pieces.emplace_back(rest);
    text_ = pieces.back();
    return pieces;
}

bool StringHelper::splitFirst(std::string_view separator, std::string& head, std::string& tail) const {
    std::string_view rest = text_;
    std::string_view first;
    if (!cutFirst(rest, separator, first)) return false;
    head = first;
    tail = rest;
    return true;
}

bool StringHelper::extract(std::string_view begin, std::string_view end, std::string& value, bool remove) {
    return extractLine(false, false, begin, end, value, remove);
}

bool StringHelper::extractLine(bool atLineStart, bool atLineEnd, std::string_view begin, std::string_view end,
                               std::string& value, bool remove) {
    value.clear();
    if (std::max(begin.size(), end.size()) >= text_.size()) return false;
    const std::size_t from = text_.find(begin);
    if (from == none) return false;
    if (atLineStart && from > 0 && (from < 2 || text_.compare(from - 2, 2, "\r\n") != 0)) return false;

    const std::size_t start = from + begin.size();
    const std::size_t found = end.empty() ? none : text_.find(end, start);
    const std::size_t stop = std::min(found, text_.size());
    const std::size_t behind = found == none ? text_.size() : found + end.size();
    value = text_.substr(start, stop - start);
    if (atLineEnd && text_.size() - behind >= 2 && text_.compare(behind, 2, "\r\n") != 0) return false;
    if (remove) text_.erase(from, behind - from);
    return true;
}

bool StringHelper::extractInt(std::string_view begin, std::string_view end, int& value, bool remove) {
    std::string text;
    return extract(begin, end, text, remove) && stringToInt(text, value);
}

bool StringHelper::equalsIgnoreCase(std::string_view a, std::string_view b) { return quenor::equalsIgnoreCase(a, b); }

std::string StringHelper::trim(std::string text, char character, bool left, bool right) {
    const std::string_view trimmed = trimEnds(text, {&character, 1}, left, right);
    return trimmed.empty() ? text : std::string(trimmed);
}

}  // namespace quenor
