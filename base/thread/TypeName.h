#pragma once

#include <string>
#include <type_traits>
#include <typeinfo>

#include "platform/Export.h"

namespace quenor {

/// The readable name of the type that a pointer type points to.
VEXCORE_API std::string pointeeName(const std::type_info& pointer);

/// The readable name of a type for reports, as in "class quenor::GThread". The type may be incomplete.
template <class T>
std::string typeName() {
    return (std::is_class_v<T> ? "class " : "") + pointeeName(typeid(T*));
}

}  // namespace quenor
