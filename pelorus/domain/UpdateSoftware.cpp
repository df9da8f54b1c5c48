#include "pelorus/domain/UpdateSoftware.h"

#include "pelorus/domain/Attribute.h"

namespace pelorus {

void UpdateSoftware::toXml(quenor::XmlWriter& out) const {
    out.attribute("FilePath", filePath_);
    out.attribute("Percent", std::to_string(percent_));
    out.attribute("Status", std::to_string(status_));
    out.attribute("Flag", std::to_string(flag_));
}

bool UpdateSoftware::fromXml(quenor::XmlElement element) {
    setFilePath(textAttribute(element, "FilePath"));
    setPercent(intAttribute(element, "Percent"));
    setStatus(intAttribute(element, "Status"));
    setFlag(intAttribute(element, "Flag"));
    return true;
}

}  // namespace pelorus
