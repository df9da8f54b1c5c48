#pragma once

#include <string>
#include <vector>

#include "tests/dictionary/Element.h"

namespace vexcore::expected {

using quenor::expected::Element;

/// One field of a binary body. A list has the fields of its one item.
struct Field {
    std::string kind;
    std::string name;
    std::string value;
    std::vector<Field> items;

    std::string bytes() const;
};

/// A command's body as tests/device/older/bodies.txt has it: an XML element or binary fields. Its head explains the
/// words.
struct Body {
    std::string number;
    std::string name;
    std::vector<std::string> words;
    std::vector<Field> fields;
    std::vector<Element> elements;

    bool has(const std::string& word) const;
};

std::vector<Body> bodies();

}  // namespace vexcore::expected
