#pragma once

#include "base/thread/SafePointer.h"

namespace vexcore {

using quenor::QNRuntimeError;
using quenor::SafePointer;

}  // namespace vexcore
