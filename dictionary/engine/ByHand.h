#pragma once

#include "dictionary/engine/ByteFields.h"
#include "dictionary/engine/Form.h"

namespace quenor {

/// Calls the members of a struct whose XML or binary body is written by hand. They can be private.
struct ByHand {
    template <class Record>
    static void toXml(const void* record, XmlWriter& out) {
        static_cast<const Record*>(record)->toXml(out);
    }

    template <class Record>
    static bool fromXml(XmlElement element, void* record) {
        return static_cast<Record*>(record)->fromXml(element);
    }

    template <class Record>
    static bool writeBody(const void* record, ByteWriter& out) {
        return static_cast<const Record*>(record)->writeBody(out);
    }

    template <class Record>
    static bool readBody(ByteReader& in, void* record) {
        return static_cast<Record*>(record)->readBody(in);
    }
};

}  // namespace quenor
