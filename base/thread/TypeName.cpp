#include "base/thread/TypeName.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>

namespace quenor {

std::string pointeeName(const std::type_info& pointer) {
    const std::unique_ptr<char, decltype(&std::free)> readable(
        abi::__cxa_demangle(pointer.name(), nullptr, nullptr, nullptr), &std::free);
    std::string name = readable ? readable.get() : pointer.name();
    if (name.ends_with('*')) name.pop_back();
    return name;
}

}  // namespace quenor
