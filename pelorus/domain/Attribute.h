#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <string>

#include "base/text/Numbers.h"
#include "base/xml/XmlElement.h"

namespace pelorus {

// The attributes of messages that read their XML by hand. A missing one is an empty text or 0.

inline std::string textAttribute(quenor::XmlElement element, const char* name) {
    const quenor::XmlAttribute attribute = element.attribute(name);
    return attribute ? attribute.value() : std::string();
}

inline std::int32_t intAttribute(quenor::XmlElement element, const char* name) {
    return quenor::leadingInt(textAttribute(element, name));
}

inline float floatAttribute(quenor::XmlElement element, const char* name) {
    constexpr double limit = std::numeric_limits<float>::max();
    return static_cast<float>(std::clamp(quenor::leadingDecimal(textAttribute(element, name)), -limit, limit));
}

}  // namespace pelorus
