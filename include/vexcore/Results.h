#pragma once

#include "base/Results.h"

namespace vexcore {

using quenor::Result;

}  // namespace vexcore
