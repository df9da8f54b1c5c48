#include "vexcore/VexSdkVersion.h"

namespace vexcore {

void VexSdkVersion::getVersion(long& version) { version = VEXCORE_MAJOR << 16 | VEXCORE_MINOR; }

}  // namespace vexcore
