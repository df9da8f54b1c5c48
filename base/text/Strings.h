#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace quenor {

// Functions on byte strings. Letter case concerns ASCII letters only, whatever the locale. The kit calls most of them,
// the rest is for programs that are built in this house.

/// Takes the text before the first separator out of text, and the separator; false, without change, when there is none.
bool cutFirst(std::string_view& text, std::string_view separator, std::string_view& head);
/// Appends the pieces between separators, empty ones included. An empty text has no piece.
void splitString(std::string_view text, std::vector<std::string>& pieces, std::string_view separator);

/// Without the given characters at the chosen ends.
std::string_view trimEnds(std::string_view text, std::string_view characters, bool left = true, bool right = true);
/// Without carriage returns anywhere, and without the given characters at both ends.
std::string trimString(std::string_view text, std::string_view characters);

/// Lines of the form "key = value"; a line that starts with "#" is a comment.
bool parseKeyValueLine(std::string_view line, std::string& key, std::string& value);
bool appendKeyValueLine(std::string& text, std::string_view key, std::string_view value);
/// The value of the first line of text with that key, empty when there is none.
std::string getKeyValue(std::string_view text, std::string_view key);

/// Removes each "#" and what follows on its line.
void stripComments(std::string& text);
void removeBlanks(std::string& text);
void removeTabs(std::string& text);

/// What follows the first needle, empty when there is none.
std::string textAfter(std::string_view text, std::string_view needle);
inline bool isEmptyString(std::string_view text) { return text.empty(); }
/// Also true for an empty text.
bool isDigits(std::string_view text);
/// Whether opening and closing markers take turns, from the first opening to the last closing one.
bool isBalanced(std::string_view text, std::string_view opening, std::string_view closing);

constexpr char toLowerChar(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }
constexpr char toUpperChar(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; }
/// Change the text and return a copy of it.
std::string transformString(std::string& text, char (*change)(char));
std::string toLowerString(std::string& text);
std::string toUpperString(std::string& text);
bool equalsIgnoreCase(std::string_view a, std::string_view b);

}  // namespace quenor
