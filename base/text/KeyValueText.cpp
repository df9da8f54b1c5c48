#include "base/text/KeyValueText.h"

#include <vector>

#include "base/Results.h"
#include "base/text/Conversion.h"
#include "base/text/Strings.h"

namespace quenor {

KeyValueText::KeyValueText(std::string key, int value) : key_(std::move(key)) { setValue(value); }

std::string KeyValueText::join(std::string_view separator) const { return key_ + std::string(separator) + value_; }

int KeyValueText::parse(std::string_view text, std::string_view separator) {
    if (separator.empty()) {
        key_ = value_ = text;
        return 0;
    }
    std::vector<std::string> pieces;
    splitString(text, pieces, separator);
    if (pieces.size() < 2) return Result::InvalidParameter;
    key_ = trimString(pieces[0], "");
    value_ = trimString(pieces[1], "");
    return 0;
}

bool KeyValueText::getValue(int* value) const { return stringToInt(value_, *value); }
bool KeyValueText::getValue(double* value) const { return stringToDouble(value_, *value); }
bool KeyValueText::setValue(int value) { return intToString(value, value_); }
bool KeyValueText::setValue(double value) { return doubleToString(value, value_); }

}  // namespace quenor
