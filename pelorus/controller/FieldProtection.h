#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "pelorus/domain/BaseDomain.h"

namespace pelorus {

// Names, passwords and the like travel enciphered in some messages. These two change such fields in place, in their
// order, and stop with false at the first that can't be changed; a message without such fields gives false too.

bool encodeFields(BaseDomain& message);
bool decodeFields(BaseDomain& message);

/// Changes one item after the other; false, and no further item, at the first that can't be changed.
template <class Record>
bool convertEach(std::vector<Record>& items, bool (*convert)(BaseDomain&)) {
    return std::all_of(items.begin(), items.end(), convert);
}
template <class Record>
bool encodeFields(std::vector<Record>& items) {
    return convertEach(items, encodeFields);
}
template <class Record>
bool decodeFields(std::vector<Record>& items) {
    return convertEach(items, decodeFields);
}

/// A copy, of a message or of a list, that may travel; nothing when it can't be enciphered.
template <class Message>
std::optional<Message> enciphered(Message message) {
    if (!encodeFields(message)) return std::nullopt;
    return message;
}

}  // namespace pelorus
