#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "pelorus/messages/LibCommonAbility.h"

namespace pelorus {

/// The libraries for picture analysis that a device carries.
class IntelligenceLibInfo : public BaseDomain {
public:
    std::int32_t getVersion() const { return version_; }
    IntelligenceLibInfo& setVersion(std::int32_t value) { return version_ = value, *this; }
    const std::vector<LibCommonAbility>& getLIB() const { return libraries_; }
    IntelligenceLibInfo& setLIB(std::vector<LibCommonAbility> value) { return libraries_ = std::move(value), *this; }
    bool operator==(const IntelligenceLibInfo&) const = default;

    /// Each library is a child of the element itself.
    void toXml(quenor::XmlWriter& out) const;
    /// False without a version.
    bool fromXml(quenor::XmlElement element);

    static const quenor::Form form;
    const quenor::Form& getForm() const override;

private:
    std::int32_t version_ = 0;
    std::vector<LibCommonAbility> libraries_;
};

}  // namespace pelorus
