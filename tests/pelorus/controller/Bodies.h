#pragma once

#include "pelorus/controller/BodyList.h"

namespace pelorus {

template <class... Messages>
BodyList bodyOf(Messages... messages) {
    BodyList body;
    (body.push_back(std::make_unique<Messages>(std::move(messages))), ...);
    return body;
}

}  // namespace pelorus
