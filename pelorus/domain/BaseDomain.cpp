#include "pelorus/domain/BaseDomain.h"

namespace pelorus {

const quenor::Form BaseDomain::form{.className = "BaseDomain",
                                    .name = "BaseDomain",
                                    .listName = "BaseDomainList",
                                    .itemName = "BaseDomain",
                                    .number = 0,
                                    .base = nullptr,
                                    .fields = nullptr,
                                    .fieldCount = 0};

}  // namespace pelorus
