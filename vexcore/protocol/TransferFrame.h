#pragma once

#include <string>
#include <string_view>

#include "vexcore/protocol/UdpCommandHead.h"

namespace vexcore {

/// The command behind its head. One of more than 1,376 bytes goes packed if it may and if that makes it shorter;
/// devices go by the mark in the head.
std::string writeTransferFrame(UdpCommandHead head, std::string_view command, bool mayPack);

}  // namespace vexcore
