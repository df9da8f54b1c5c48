#include "vexcore/InetAddr.h"

namespace vexcore {

bool InetAddr::checkIP(const char*) { return true; }

}  // namespace vexcore
