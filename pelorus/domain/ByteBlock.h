#pragma once

#include <cstdint>
#include <string>

#include "dictionary/engine/Form.h"

namespace pelorus {

/// Bytes that a message carries. They travel in binary bodies only, never in XML.
class ByteBlock {
public:
    /// Null when there are none.
    const char* getData() const { return bytes_.empty() ? nullptr : bytes_.data(); }
    std::int32_t getLength() const { return static_cast<std::int32_t>(bytes_.size()); }
    /// False, and no change, without bytes. The source may lie in this very block.
    bool setData(const char* data, std::int32_t length) {
        if (data == nullptr || length < 1) return false;
        bytes_ = std::string(data, static_cast<std::size_t>(length));
        return true;
    }
    bool operator==(const ByteBlock&) const = default;

    void toXml(quenor::XmlWriter&) const {}
    bool fromXml(quenor::XmlElement) { return true; }

private:
    std::string bytes_;
};

}  // namespace pelorus
