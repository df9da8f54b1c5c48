#pragma once

#include <map>
#include <string>
#include <string_view>
#include <utility>

namespace quenor {

/// What an ini file holds at the time of its reading: values by section and key, whose letter case doesn't matter. The
/// file is in UTF-8 or code page 936, the values are in UTF-8, without the blanks and quotes around them.
class IniFile {
public:
    /// A file that can't be read has no values.
    explicit IniFile(const std::string& path);
    /// From the text of such a file.
    static IniFile ofText(const std::string& text);

    bool isReadable() const { return readable_; }
    bool isEmpty() const { return values_.empty(); }

    /// At most 255 characters.
    std::string getText(std::string_view section, std::string_view key, std::string_view fallback = "") const;
    int getInt(std::string_view section, std::string_view key, int fallback) const;

private:
    IniFile() = default;
    void parse(const std::string& bytes);

    bool readable_ = true;
    std::map<std::pair<std::string, std::string>, std::string> values_;
};

}  // namespace quenor
