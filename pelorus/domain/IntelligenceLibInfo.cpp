#include "pelorus/domain/IntelligenceLibInfo.h"

#include "base/text/Numbers.h"
#include "dictionary/engine/XmlForm.h"

namespace pelorus {

void IntelligenceLibInfo::toXml(quenor::XmlWriter& out) const {
    out.attribute("Version", std::to_string(version_));
    for (const LibCommonAbility& library : libraries_) {
        out.open("LIB");
        quenor::writeXml(&library, LibCommonAbility::form, out);
        out.close();
    }
}

bool IntelligenceLibInfo::fromXml(quenor::XmlElement element) {
    const quenor::XmlAttribute version = element.attribute("Version");
    if (!version) return false;
    version_ = quenor::leadingInt(version.value());
    libraries_.clear();
    for (quenor::XmlElement child = element.child("LIB"); child; child = child.next()) {
        if (child.name() == "LIB") quenor::readXml(child, LibCommonAbility::form, &libraries_.emplace_back());
    }
    return true;
}

}  // namespace pelorus
