#include "pelorus/domain/DomainXml.h"

#include "base/log/DebugPrinter.h"
#include "pelorus/domain/DomainElement.h"
#include "pelorus/domain/DomainFactory.h"

namespace pelorus {

bool IDomainXml::checkDomainType(const BaseDomain& domain, int expected, bool& isList) {
    const auto* list = dynamic_cast<const DomainContainer*>(&domain);
    isList = list != nullptr;
    return (isList ? list->getElementDomainId() : domain.getDomainId()) == expected;
}

bool IDomainXml::fits(const BaseDomain* domain, const XmlNode& node) const {
    if (!domain || node.isNull()) return false;
    const auto* list = dynamic_cast<const DomainContainer*>(domain);
    return &(list ? list->getElementForm() : domain->getForm()) == type_.form;
}

bool IDomainXml::createDomainXmlNode(const BaseDomain* domain, const XmlNode& node) const {
    if (!fits(domain, node)) return false;
    quenor::XmlTreeWriter out(quenor::XmlElement(node->getElement()));
    domainToXmlNode(*domain, out);
    return true;
}

bool IDomainXml::parseDomainXmlNode(const XmlNode& node, BaseDomain* domain) const {
    if (!fits(domain, node)) return false;
    const quenor::XmlElement element(node->getElement());
    if (auto* list = dynamic_cast<DomainContainer*>(domain)) {
        const auto fresh = type_.makeList();
        if (!xmlNodeToDomain(element, *fresh)) return false;
        list->takeItems(*fresh);
        return true;
    }
    const auto fresh = type_.make();
    if (!xmlNodeToDomain(element, *fresh)) return false;
    type_.move(*fresh, *domain);
    return true;
}

std::unique_ptr<IDomainXml> DomainXmlFactory::createDomainXml(int domainId) {
    if (const DomainType* type = DomainFactory::findType(domainId)) return std::make_unique<IDomainXml>(*type);
    quenor::DebugPrinter::print(3, "DomainXmlFactory not have DomainXml(%d)!! \n", domainId);
    return nullptr;
}

}  // namespace pelorus
