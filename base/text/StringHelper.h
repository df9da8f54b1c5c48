#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace quenor {

/// Holds a text and cuts it up by the functions of Strings.h. A split leaves the last piece as the held text, an
/// extraction that removes leaves the rest. For code that cuts one text in several steps; the kit calls the functions.
class StringHelper {
public:
    StringHelper() = default;
    explicit StringHelper(std::string text) : text_(std::move(text)) {}
    virtual ~StringHelper() = default;

    void setString(std::string text) { text_ = std::move(text); }

    /// At least one piece: a text without the separator is one.
    std::vector<std::string> split(std::string_view separator);
    /// At most maxPieces; the last keeps the rest.
    std::vector<std::string> splitLimited(std::string_view separator, int maxPieces);
    /// The text before and behind the first separator; false, without change, when there is none.
    bool splitFirst(std::string_view separator, std::string& head, std::string& tail) const;

    /// The text between two markers. An empty marker stands for that end of the text; without the end marker the value
    /// runs to the end. remove takes value and markers out of the held text.
    bool extract(std::string_view begin, std::string_view end, std::string& value, bool remove);
    /// Extracts a value that must open a line, fill it to its end, or both. Lines end with CR LF.
    bool extractLine(bool atLineStart, bool atLineEnd, std::string_view begin, std::string_view end, std::string& value,
                     bool remove);
    bool extractInt(std::string_view begin, std::string_view end, int& value, bool remove);

    bool contains(char c) const { return text_.find(c) != std::string::npos; }
    bool contains(std::string_view text) const { return text_.find(text) != std::string::npos; }

    static bool equalsIgnoreCase(std::string_view a, std::string_view b);
    /// A text of nothing but that character stays.
    static std::string trim(std::string text, char character, bool left, bool right);

private:
    std::string text_;
};

}  // namespace quenor
