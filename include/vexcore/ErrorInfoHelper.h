#pragma once

#include "base/text/ErrorInfoHelper.h"

namespace vexcore {

using quenor::ErrorInfoHelper;

}  // namespace vexcore
