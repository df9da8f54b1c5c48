#pragma once

#include <string>
#include <string_view>
#include <utility>

namespace quenor {

/// A key and its value, both as texts. A value that is no number reads as 0. For texts of such pairs that a program has
/// itself; the kit's settings files are read as whole files.
class KeyValueText {
public:
    KeyValueText() = default;
    KeyValueText(std::string key, std::string value) : key_(std::move(key)), value_(std::move(value)) {}
    KeyValueText(std::string key, int value);

    bool operator==(const KeyValueText&) const = default;
    void assign(const KeyValueText& other) { *this = other; }
    void clear() { *this = {}; }

    std::string join(std::string_view separator) const;
    /// Takes the first two pieces of text without their carriage returns; an empty separator makes the whole text key
    /// and value. 0, or Result::InvalidParameter when there is no separator in the text; key and value then stay.
    int parse(std::string_view text, std::string_view separator);

    const std::string& getKey() const { return key_; }
    void setKey(std::string key) { key_ = std::move(key); }

    const std::string& getValue() const { return value_; }
    bool getValue(int* value) const;
    bool getValue(double* value) const;
    void setValue(std::string value) { value_ = std::move(value); }
    bool setValue(int value);
    bool setValue(double value);

private:
    std::string key_;
    std::string value_;
};

}  // namespace quenor
