#include "pelorus/domain/DomainFactory.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>

#include "base/log/DebugPrinter.h"

namespace pelorus {
namespace {

// The tables are never destroyed, as heartbeats still read them when the process ends.

using Names = std::unordered_map<std::string_view, const DomainType*>;

const DomainType* find(int number) {
    const DomainType* type = DomainFactory::findType(number);
    if (!type) quenor::DebugPrinter::print(3, "DomainFactory not have Domain(%d)!! \n", number);
    return type;
}

const Names& namesOf(const char* quenor::Form::*name) {
    Names& names = *new Names;
    for (const DomainType& type : DomainFactory::types()) {
        if (!type.byNumberOnly) names.emplace(type.form->*name, &type);
    }
    return names;
}

const DomainType* find(const Names& names, const std::string& name) {
    const auto found = names.find(name);
    if (found != names.end()) return found->second;
    quenor::DebugPrinter::print(3, "DomainFactory not have Domain(%s)!! \n", name.c_str());
    return nullptr;
}

}  // namespace

const std::vector<DomainType>& DomainFactory::types() {
    static const auto& all = *new std::vector<DomainType>([] {
        std::vector<DomainType> types{domainType<BaseDomain>(false)};
        for (const auto& produced : producedTypes()) types.insert(types.end(), produced.begin(), produced.end());
        std::sort(types.begin(), types.end(),
                  [](const DomainType& a, const DomainType& b) { return a.form->number < b.form->number; });
        return types;
    }());
    return all;
}

const DomainType* DomainFactory::findType(int domainId) {
    const auto found = std::lower_bound(types().begin(), types().end(), domainId,
                                        [](const DomainType& type, int wanted) { return type.form->number < wanted; });
    return found != types().end() && found->form->number == domainId ? &*found : nullptr;
}

std::unique_ptr<BaseDomain> DomainFactory::createDomain(int domainId) {
    const DomainType* type = find(domainId);
    return type ? type->make() : nullptr;
}

std::unique_ptr<BaseDomain> DomainFactory::createDomain(const std::string& name) {
    static const Names& names = namesOf(&quenor::Form::name);
    const DomainType* type = find(names, name);
    return type ? type->make() : nullptr;
}

std::unique_ptr<BaseDomain> DomainFactory::createDomainVector(int elementDomainId) {
    const DomainType* type = find(elementDomainId);
    return type ? type->makeList() : nullptr;
}

std::unique_ptr<BaseDomain> DomainFactory::createDomainVector(const std::string& listName) {
    static const Names& names = namesOf(&quenor::Form::listName);
    const DomainType* type = find(names, listName);
    return type ? type->makeList() : nullptr;
}

std::unique_ptr<BaseDomain> DomainFactory::create(int domainId, int elementDomainId) {
    return domainId == DomainContainer::form.number ? createDomainVector(elementDomainId) : createDomain(domainId);
}

std::unique_ptr<BaseDomain> DomainFactory::create(const std::string& elementName) {
    if (elementName.find("List") != std::string::npos) {
        if (auto list = createDomainVector(elementName)) return list;
    }
    return createDomain(elementName);
}

bool DomainFactory::getDomainName(const BaseDomain& domain, std::string& name) {
    const auto* list = dynamic_cast<const DomainContainer*>(&domain);
    const quenor::Form& form = list ? list->getElementForm() : domain.getForm();
    const DomainType* type = find(form.number);
    if (!type || type->form != &form) return false;
    name = form.name;
    if (list) name += "List";
    return true;
}

}  // namespace pelorus
