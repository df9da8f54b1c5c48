#pragma once

#include "dictionary/engine/Form.h"

namespace quenor {

// For structs whose XML is written by hand: members toXml(out) and fromXml(element).

template <class Record>
void toXmlByHand(const void* record, XmlWriter& out) {
    static_cast<const Record*>(record)->toXml(out);
}

template <class Record>
bool fromXmlByHand(XmlElement element, void* record) {
    return static_cast<Record*>(record)->fromXml(element);
}

}  // namespace quenor
