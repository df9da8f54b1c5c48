#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "base/xml/XmlDocument.h"
#include "pelorus/domain/DomainElement.h"
#include "pelorus/domain/DomainFactory.h"
#include "pelorus/domain/DomainXml.h"

namespace pelorus::expected {

/// What a factory made; nothing is a failure, with an empty message in its place.
inline std::unique_ptr<BaseDomain> made(std::unique_ptr<BaseDomain> domain) {
    EXPECT_NE(domain, nullptr);
    return domain ? std::move(domain) : std::make_unique<BaseDomain>();
}

inline std::unique_ptr<BaseDomain> make(int number) { return made(DomainFactory::createDomain(number)); }
inline std::unique_ptr<BaseDomain> makeList(int number) { return made(DomainFactory::createDomainVector(number)); }
inline std::unique_ptr<BaseDomain> make(const std::string& name) { return made(DomainFactory::create(name)); }

/// A message as text, below an element of that name.
inline std::string written(const BaseDomain& domain, const std::string& name) {
    quenor::XmlTextWriter out;
    out.open(name);
    domainToXmlNode(domain, out);
    out.close();
    return out.text();
}

/// Reads a fresh message from the root element of a text.
inline bool read(const std::string& text, BaseDomain& domain) {
    quenor::XmlDocument document;
    return document.parse(text) && xmlNodeToDomain(document.root(), domain);
}

/// Reads into a message that somebody holds, by the serializer of its type.
inline bool replace(BaseDomain& domain, const std::string& text) {
    XmlNode node;
    const auto serializer = DomainXmlFactory::createDomainXml(domain.getDomainId());
    return serializer && quenor::xmlStringToNode(text, node) && serializer->parseDomainXmlNode(node, &domain);
}

}  // namespace pelorus::expected
