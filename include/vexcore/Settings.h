#pragma once

#include "base/Settings.h"

namespace vexcore {

using quenor::Settings;

}  // namespace vexcore
