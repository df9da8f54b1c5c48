#pragma once

#include "platform/Export.h"

namespace vexcore {

class VEXCORE_API VexSdkVersion {
public:
    /// The version of the library: the major one in the upper 16 bits, the minor one in the lower.
    static void getVersion(long& version);
};

}  // namespace vexcore
