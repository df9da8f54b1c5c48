#include "pelorus/domain/DomainElement.h"

#include "pelorus/domain/DomainContainer.h"

namespace pelorus {

void domainToXmlNode(const BaseDomain& domain, quenor::XmlWriter& out) {
    if (const auto* list = dynamic_cast<const DomainContainer*>(&domain)) {
        quenor::writeXmlList(list->getList(), list->getAccess(), list->getElementForm(), out);
    } else {
        quenor::writeXml(&domain, domain.getForm(), out);
    }
}

bool xmlNodeToDomain(quenor::XmlElement element, BaseDomain& domain) {
    if (auto* list = dynamic_cast<DomainContainer*>(&domain)) {
        return quenor::readXmlList(element, list->getAccess(), list->getElementForm(), list->getList());
    }
    return quenor::readXml(element, domain.getForm(), &domain);
}

}  // namespace pelorus
