#pragma once

#include "tests/Await.h"

namespace vexcore {

constexpr int readAgain = -213;  // what a read gives when nothing has come

/// The first result of reads that is another one.
template <class Read>
int readNext(Read read) {
    int result = readAgain;
    await("a frame", [&] { return (result = read()) != readAgain; });
    return result;
}

}  // namespace vexcore
