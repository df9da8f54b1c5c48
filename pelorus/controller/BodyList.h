#pragma once

#include <memory>
#include <typeinfo>
#include <vector>

#include "pelorus/domain/BaseDomain.h"

namespace pelorus {

/// The messages in the body of a command, in their order there.
using BodyList = std::vector<std::unique_ptr<BaseDomain>>;

/// The first message of exactly that class, which may be a list; null when there is none. Numbers don't tell: two
/// classes share one.
template <class Message>
const Message* findDomain(const BodyList& body) {
    for (const auto& pointer : body) {
        const BaseDomain& message = *pointer;
        if (typeid(message) == typeid(Message)) return static_cast<const Message*>(&message);
    }
    return nullptr;
}

}  // namespace pelorus
