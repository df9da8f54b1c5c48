#include "vexcore/domain/RecordXml.h"

#include "base/xml/DomainXmlNode.h"
#include "dictionary/engine/XmlForm.h"

namespace vexcore {

std::string recordToXml(ConstRecordRef record) {
    quenor::XmlTextWriter out(quenor::XmlTextWriter::Texts::asTheyAre);
    out.open(record.name());
    if (record.list) {
        quenor::writeXmlList(record.value, *record.list, *record.form, out);
    } else {
        quenor::writeXml(record.value, *record.form, out);
    }
    out.close();
    return out.text();
}

bool recordFromXml(const std::string& text, RecordRef record) {
    quenor::SafePointer<quenor::DomainXmlNode> node;
    const bool isThere = record.form->anyRoot ? quenor::xmlStringToNode(text, node)
                                              : quenor::xmlStringToChildNode(text, record.name(), node);
    if (!isThere) return false;
    const quenor::XmlElement element = node->getElement();
    return record.list ? quenor::readXmlList(element, *record.list, *record.form, record.value)
                       : quenor::readXml(element, *record.form, record.value);
}

}  // namespace vexcore
