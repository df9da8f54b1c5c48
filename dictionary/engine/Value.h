#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "dictionary/engine/Form.h"

namespace quenor {

/// Calls use with a value of the type that kind, a number or a text, stands for.
template <class Use>
void withType(Kind kind, Use use) {
    switch (kind) {
        case Kind::boolean:
            return use(bool{});
        case Kind::i8:
            return use(std::int8_t{});
        case Kind::u8:
            return use(std::uint8_t{});
        case Kind::i16:
            return use(std::int16_t{});
        case Kind::u16:
            return use(std::uint16_t{});
        case Kind::i32:
            return use(std::int32_t{});
        case Kind::u32:
            return use(std::uint32_t{});
        case Kind::time:
            return use(std::uint32_t{});
        case Kind::i64:
            return use(std::int64_t{});
        case Kind::u64:
            return use(std::uint64_t{});
        case Kind::f32:
            return use(float{});
        case Kind::f64:
            return use(double{});
        default:
            return use(std::string{});
    }
}

// A single number or text of a struct, to and from the text of an attribute. value points at the member.

std::string valueToText(const void* value, const Field& field);
void textToValue(const std::string& text, const Field& field, void* value);

/// What a missing attribute means: 0, false, an empty text, or the number that the entry names.
void setAbsent(const Field& field, void* value);

// Lists and sets of numbers or texts.

void forEachValue(const void* list, const Field& field, const std::function<void(const std::string&)>& take);
bool appendValue(const std::string& text, const Field& field, void* list);
void clearValues(void* list, const Field& field);

}  // namespace quenor
