#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "pelorus/domain/DomainContainer.h"

namespace pelorus {

/// A row of the type table: what can be done with a message, single or list, without knowing its class.
struct DomainType {
    const quenor::Form* form;
    std::unique_ptr<BaseDomain> (*make)();
    std::unique_ptr<DomainContainer> (*makeList)();
    void (*move)(BaseDomain& from, BaseDomain& to);
    std::unique_ptr<BaseDomain> (*copy)(const BaseDomain& domain);
    bool (*equal)(const BaseDomain& a, const BaseDomain& b);
    bool byNumberOnly;  ///< its name on the wire belongs to another class
};

/// std::make_unique would make a pointer class for each of hundreds of messages, a third of their compile time.
template <class Record>
constexpr DomainType domainType(bool byNumberOnly) {
    return {&Record::form,
            [] { return std::unique_ptr<BaseDomain>(new Record); },
            [] { return std::unique_ptr<DomainContainer>(new DomainVectorContainer<Record>); },
            [](BaseDomain& from, BaseDomain& to) { static_cast<Record&>(to) = std::move(static_cast<Record&>(from)); },
            [](const BaseDomain& domain) {
                return std::unique_ptr<BaseDomain>(new Record(static_cast<const Record&>(domain)));
            },
            [](const BaseDomain& a, const BaseDomain& b) {
                return static_cast<const Record&>(a) == static_cast<const Record&>(b);
            },
            byNumberOnly};
}

/// The rows of all entries that a factory makes. Produced.
std::vector<std::span<const DomainType>> producedTypes();

/// The names of all attributes that hold secrets. Produced.
std::span<const std::string_view> secretNames();

}  // namespace pelorus
