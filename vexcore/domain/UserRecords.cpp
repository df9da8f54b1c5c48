#include "vexcore/Privilege.h"

namespace vexcore {

std::vector<std::string>& Privilege::getPrivileges() { return Privileges_; }

}  // namespace vexcore
