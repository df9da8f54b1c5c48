#pragma once

#include <string>
#include <vector>

#include "pelorus/messages/HostNetwork.h"

namespace pelorus {

/// What is odd about the fixed address that a device shall get, so that it might be reached no more: the keys of texts
/// in which "%1" stands for the value.
struct AddressDoubt {
    std::string text;
    std::string value;

    bool operator==(const AddressDoubt&) const = default;
};
std::vector<AddressDoubt> findAddressDoubts(const HostNetwork& wanted);

}  // namespace pelorus
