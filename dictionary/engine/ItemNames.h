#pragma once

#include <string>

#include "dictionary/engine/Form.h"

namespace quenor {

/// The name by which a list's structs are known.
inline const char* itemNameOf(const Field& field) { return field.itemName ? field.itemName : field.form->itemName; }

/// The names by which its values are known: that of their elements, and that of the attribute that holds them.
struct ItemNames {
    explicit ItemNames(const Field& field)
        : element(field.itemName ? field.itemName : ofList(field.name)),
          attribute(field.itemAttribute ? field.itemAttribute : element) {}

    const std::string element;
    const std::string attribute;

private:
    /// "RaidLevelList" holds "RaidLevel".
    static std::string ofList(std::string name) {
        if (name.ends_with("List")) name.resize(name.size() - 4);
        return name;
    }
};

}  // namespace quenor
