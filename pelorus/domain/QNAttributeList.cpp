#include "pelorus/domain/QNAttributeList.h"

#include "pelorus/domain/Attribute.h"

namespace pelorus {

bool QNAttributeList::findAttribute(const std::string& name, std::pair<std::string, std::string>& attribute) const {
    const auto found = attributes_.find(name);
    if (found == attributes_.end()) return false;
    attribute = *found;
    return true;
}

void QNAttributeList::toXml(quenor::XmlWriter& out) const {
    out.attribute("AttributeSequenceName", name_);
    out.open("AttributeSequence");
    for (const auto& [name, value] : attributes_) {
        out.open("Attribute");
        out.attribute("AttributeName", name);
        out.attribute("AttributeValue", value);
        out.close();
    }
    out.close();
}

bool QNAttributeList::fromXml(quenor::XmlElement element) {
    name_ = textAttribute(element, "AttributeSequenceName");
    const quenor::XmlElement sequence = element.child("AttributeSequence");
    if (!sequence) return true;
    attributes_.clear();
    for (quenor::XmlElement child = sequence.firstChild(); child; child = child.next()) {
        const quenor::XmlAttribute name = child.attribute("AttributeName");
        const quenor::XmlAttribute value = child.attribute("AttributeValue");
        if (name && value) attributes_.emplace(name.value(), value.value());
    }
    return true;
}

}  // namespace pelorus
