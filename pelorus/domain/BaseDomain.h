#pragma once

#include <cstdint>

#include "dictionary/engine/Form.h"

namespace pelorus {

template <class Record>
class DomainXml;

/// Every message of the newer generation: a plain value that knows its type number.
class BaseDomain {
public:
    BaseDomain() = default;
    BaseDomain(const BaseDomain&) = default;
    BaseDomain(BaseDomain&&) = default;
    BaseDomain& operator=(const BaseDomain&) = default;
    BaseDomain& operator=(BaseDomain&&) = default;
    virtual ~BaseDomain() = default;

    std::int32_t getDomainId() const { return getForm().number; }
    bool operator==(const BaseDomain& other) const { return getDomainId() == other.getDomainId(); }

    static const quenor::Form form;
    virtual const quenor::Form& getForm() const { return form; }
};

using BaseDomainXml = DomainXml<BaseDomain>;

}  // namespace pelorus
