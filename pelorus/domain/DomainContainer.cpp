#include "pelorus/domain/DomainContainer.h"

namespace pelorus {

const quenor::Form DomainContainer::form{.className = "DomainContainer",
                                         .name = "DomainContainer",
                                         .listName = "",
                                         .itemName = "",
                                         .number = 99999,
                                         .base = nullptr,
                                         .fields = nullptr,
                                         .fieldCount = 0};

}  // namespace pelorus
