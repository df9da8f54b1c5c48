#include "vexcore/ProtocolConfigParam.h"

#include "dictionary/engine/XmlForm.h"

namespace vexcore {

void ProtocolConfigParam::toXml(quenor::XmlWriter& out) const {
    out.open(ProtocolConfigParamItem::form.name);
    quenor::writeXml(&ProtocolConfigParamItem_, ProtocolConfigParamItem::form, out);
    out.close();
}

bool ProtocolConfigParam::fromXml(quenor::XmlElement element) {
    const quenor::XmlElement item = element.child(ProtocolConfigParamItem::form.name);
    return !item || quenor::readXml(item, ProtocolConfigParamItem::form, &ProtocolConfigParamItem_);
}

}  // namespace vexcore
