/*
 * Packs any number of messages into one body, in argument order.
 */
#pragma once

#include "pelorus/controller/Exchange.h"

namespace pelorus {

template <class... Messages>
BodyList bodyOf(const Messages&... messages) {
    BodyList body;
    (pushDomain(messages, body), ...);
    return body;
}

}  // namespace pelorus
