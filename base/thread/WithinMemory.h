#pragma once

#include <new>
#include <type_traits>

#include "base/Results.h"
#include "base/log/DebugPrinter.h"

namespace quenor {

/// Does a piece of work on a thread that serves many. When memory runs out, as a single device's words may bring about,
/// the piece ends with Result::NoRoom and the thread goes on.
template <class Work>
int withinMemory(const char* name, const Work& work) {
    try {
        if constexpr (std::is_void_v<decltype(work())>) {
            work();
            return 0;
        } else {
            return work();
        }
    } catch (const std::bad_alloc&) {
        DebugPrinter::print(1, "No memory was left for %s\n", name);
        return Result::NoRoom;
    }
}

}  // namespace quenor
