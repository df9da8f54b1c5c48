#pragma once

#include <string>
#include <vector>

#include "platform/NetAddress.h"

namespace quenor {

/// A network adapter of this machine.
struct Adapter {
    enum class Kind { ethernet, wireless, loopback, other };

    std::string name;
    unsigned index = 0;  ///< the system's number for it, never 0
    Kind kind = Kind::other;
    std::vector<NetAddress> addresses;
};

/// All adapters in the system's order, also those without an address.
std::vector<Adapter> listAdapters();

/// The number of the adapter that has a local address; 0 when none has.
unsigned adapterWith(const NetAddress& local);

}  // namespace quenor
