#include "vexcore/HostNetwork.h"

namespace vexcore {

void HostNetwork::reset() { *this = HostNetwork(); }

}  // namespace vexcore
