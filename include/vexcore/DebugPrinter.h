#pragma once

#include "base/log/DebugPrinter.h"

namespace vexcore {

using quenor::DebugPrinter;
using quenor::DebugPrintSettings;

}  // namespace vexcore
