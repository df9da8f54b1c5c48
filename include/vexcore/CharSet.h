#pragma once

#include "base/text/CharSet.h"

namespace vexcore {

using quenor::CharSet;

}  // namespace vexcore
