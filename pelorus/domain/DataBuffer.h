#pragma once

#include "pelorus/domain/BaseDomain.h"
#include "pelorus/domain/ByteBlock.h"

namespace pelorus {

/// A file's or picture's bytes.
class DataBuffer : public BaseDomain, public ByteBlock {
public:
    bool operator==(const DataBuffer&) const = default;

    static const quenor::Form form;
    const quenor::Form& getForm() const override;
};

}  // namespace pelorus
