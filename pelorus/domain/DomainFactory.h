#pragma once

#include <memory>
#include <string>
#include <vector>

#include "pelorus/domain/DomainTypes.h"

namespace pelorus {

/// Makes messages and lists of them by type number or by their name on the wire. What it doesn't know gives null and a
/// line in the trace.
class DomainFactory {
public:
    static std::unique_ptr<BaseDomain> createDomain(int domainId);
    static std::unique_ptr<BaseDomain> createDomain(const std::string& name);
    static std::unique_ptr<BaseDomain> createDomainVector(int elementDomainId);
    static std::unique_ptr<BaseDomain> createDomainVector(const std::string& listName);

    /// A list when the number is that of lists, otherwise a single message.
    static std::unique_ptr<BaseDomain> create(int domainId, int elementDomainId);
    /// What an element of that name holds.
    static std::unique_ptr<BaseDomain> create(const std::string& elementName);

    /// The element name of a message or list; false, and name unchanged, for a type that no factory makes.
    static bool getDomainName(const BaseDomain& domain, std::string& name);

    /// Every type that a factory makes, ordered by number.
    static const std::vector<DomainType>& types();
    /// Null for a number without a type.
    static const DomainType* findType(int domainId);
};

}  // namespace pelorus
