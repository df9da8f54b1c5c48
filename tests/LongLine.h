#pragma once

#include <string>

#include "tests/TestFolder.h"

namespace quenor {

/// For isInNamespace(): who listens at 10.9.0.1 is reached at 10.9.0.2, too, over a line of 600 ms there and back.
inline std::string longLine() {
    return R"(
ip link add near type veth peer name far address 02:00:00:00:00:02
ip address add 10.9.0.1/24 dev near
ip link set near up
ip link set far up
ip neighbour add 10.9.0.2 lladdr 02:00:00:00:00:02 dev near
/usr/bin/python3 ')" +
           testFolder() + "/long_line.py' far 300\n";
}

}  // namespace quenor
