#include "base/text/IniFile.h"

#include <cstdlib>
#include <fstream>
#include <sstream>

#include "platform/CodePage.h"

namespace quenor {
namespace {

/// The text in UTF-8, without a byte-order mark. What Windows calls Unicode begins with one, and is UTF-16.
std::string toUtf8(const std::string& bytes) {
    const char* const wide = bytes.starts_with("\xFF\xFE")   ? "UTF-16LE"
                             : bytes.starts_with("\xFE\xFF") ? "UTF-16BE"
                                                             : nullptr;
    std::u32string characters = decodeText(wide ? wide : "UTF-8", bytes);
    if (!wide && characters.find(U'\uFFFD') != std::u32string::npos) characters = decodeText("CP936", bytes);
    if (characters.starts_with(U'\uFEFF')) characters.erase(0, 1);
    return encodeText("UTF-8", characters);
}

std::string trim(std::string_view text) {
    constexpr const char* blanks = " \t\r";
    const std::size_t first = text.find_first_not_of(blanks);
    if (first == std::string_view::npos) return "";
    return std::string(text.substr(first, text.find_last_not_of(blanks) + 1 - first));
}

std::string withoutQuotes(const std::string& text) {
    const bool quoted = text.size() >= 2 && (text[0] == '"' || text[0] == '\'') && text.back() == text[0];
    return quoted ? text.substr(1, text.size() - 2) : text;
}

std::string lower(std::string_view text) {
    std::string result(text);
    for (char& c : result) {
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
    }
    return result;
}

}  // namespace

IniFile::IniFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    std::ostringstream content;
    content << file.rdbuf();
    readable_ = file.is_open();
    parse(content.str());
}

IniFile IniFile::ofText(const std::string& text) {
    IniFile ini;
    ini.parse(text);
    return ini;
}

void IniFile::parse(const std::string& bytes) {
    std::istringstream lines(toUtf8(bytes));
    std::string section;
    for (std::string line; std::getline(lines, line);) {
        line = trim(line);
        const std::size_t equals = line.find('=');
        if (line.starts_with('[')) {
            section = lower(trim(std::string_view(line).substr(1, line.find(']') - 1)));
        } else if (!line.starts_with(';') && equals != std::string::npos) {
            // Of several values for one key the first holds.
            values_.try_emplace({section, lower(trim(line.substr(0, equals)))},
                                withoutQuotes(trim(line.substr(equals + 1))));
        }
    }
}

std::string IniFile::getText(std::string_view section, std::string_view key, std::string_view fallback) const {
    const auto found = values_.find({lower(section), lower(key)});
    const std::u32string text = decodeText("UTF-8", found == values_.end() ? fallback : found->second);
    return encodeText("UTF-8", std::u32string_view(text).substr(0, 255));
}

int IniFile::getInt(std::string_view section, std::string_view key, int fallback) const {
    const std::string text = getText(section, key);
    return text.empty() ? fallback : std::atoi(text.c_str());
}

}  // namespace quenor
