#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <utility>

#include "pelorus/domain/BaseDomain.h"

namespace pelorus {

/// A named list of text attributes, ordered by name.
class QNAttributeList : public BaseDomain {
public:
    using Attributes = std::map<std::string, std::string>;

    const std::string& getAttributeSequenceName() const { return name_; }
    QNAttributeList& setAttributeSequenceName(std::string name) { return name_ = std::move(name), *this; }
    const Attributes& getAttributeSequence() const { return attributes_; }
    QNAttributeList& setAttributeSequence(Attributes attributes) { return attributes_ = std::move(attributes), *this; }

    /// False, and no change of the pair, for an unknown name.
    bool findAttribute(const std::string& name, std::pair<std::string, std::string>& attribute) const;
    std::uint32_t getAttributeCount() const { return static_cast<std::uint32_t>(attributes_.size()); }
    bool operator==(const QNAttributeList&) const = default;

    void toXml(quenor::XmlWriter& out) const;
    /// Never fails: an incomplete attribute is left out, and of two with one name the first counts.
    bool fromXml(quenor::XmlElement element);

    static const quenor::Form form;
    const quenor::Form& getForm() const override;

private:
    std::string name_;
    Attributes attributes_;
};

}  // namespace pelorus
