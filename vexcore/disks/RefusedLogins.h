#pragma once

#include "vexcore/disks/RemoteName.h"

namespace vexcore {

// Disks on other computers are logged in to again and again, without anybody who could notice a wrong password. Many
// servers lock an account, or ban an address, that comes with one too often. So whoever was refused comes back after
// five minutes only, or at once with another password.

/// Whether that account has to wait. Its folder belongs to it, as that may be what was refused.
bool isRefused(const RemoteName& account);
void setRefused(const RemoteName& account);

}  // namespace vexcore
