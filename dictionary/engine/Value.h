#pragma once

#include <functional>
#include <string>

#include "dictionary/engine/Form.h"

namespace quenor {

// A single number or text of a struct, to and from the text of an attribute. value points at the member.

std::string valueToText(const void* value, const Field& field);
void textToValue(const std::string& text, const Field& field, void* value);

/// What a missing attribute means: 0, false, an empty text, or the number that the entry names.
void setAbsent(const Field& field, void* value);

// Lists and sets of numbers or texts.

void forEachValue(const void* list, const Field& field, const std::function<void(const std::string&)>& take);
void appendValue(const std::string& text, const Field& field, void* list);
void clearValues(void* list, const Field& field);

}  // namespace quenor
