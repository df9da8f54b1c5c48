#pragma once

#include "dictionary/engine/XmlForm.h"
#include "pelorus/domain/BaseDomain.h"

namespace pelorus {

/// Writes a message, single or list, as the content of the open element.
void domainToXmlNode(const BaseDomain& domain, quenor::XmlWriter& out);

/// Reads an element into a fresh message, single or list. False when it doesn't hold such a message, which is then half
/// filled and of no use.
bool xmlNodeToDomain(quenor::XmlElement element, BaseDomain& domain);

}  // namespace pelorus
