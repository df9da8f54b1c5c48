#pragma once

#include "pelorus/domain/BaseDomain.h"
#include "pelorus/domain/ByteBlock.h"

namespace pelorus {

/// Bytes for a serial port of a device.
class ComData : public BaseDomain, public ByteBlock {
public:
    std::int32_t getDataLen() const { return getLength(); }
    bool operator==(const ComData&) const = default;

    static const quenor::Form form;
    const quenor::Form& getForm() const override;
};

}  // namespace pelorus
