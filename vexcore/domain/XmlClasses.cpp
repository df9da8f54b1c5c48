// The classes by which an application reads and writes some records as XML by itself.
#include "base/text/Strings.h"
#include "base/xml/DomainXmlNode.h"
#include "dictionary/engine/XmlForm.h"
#include "vexcore/ProtocolConfigAbility.h"
#include "vexcore/ProtocolConfigAbilityXml.h"
#include "vexcore/ProtocolConfigParam.h"
#include "vexcore/ProtocolConfigParamXml.h"
#include "vexcore/SnapshotParamEX.h"
#include "vexcore/SnapshotParamExXml.h"
#include "vexcore/TrafficSnapshotPolicy.h"
#include "vexcore/TrafficSnapshotPolicyXml.h"
#include "vexcore/domain/RecordXml.h"

namespace vexcore {
namespace {

constexpr const char* listName = "ProtocolConfigParamList";

template <class Record>
bool parse(const std::string& text, Record& record) {
    quenor::SafePointer<quenor::DomainXmlNode> node;
    if (!quenor::xmlStringToChildNode(text, Record::form.name, node)) return false;
    return !node->getElement().firstChild() || vexcore::parseXmlString(text, record);
}

/// In a list the protocol's attributes stand on the item itself, and each may be missing.
bool readItem(quenor::XmlElement element, ProtocolConfigParamItem& item) {
    const auto text = [element](const char* name) {
        const quenor::XmlAttribute attribute = element.attribute(name);
        return attribute ? attribute.value() : std::string();
    };
    const std::string flag = text("EnableFlag");
    item.setProtocolName(text("ProtocolName").c_str());
    item.setProtocolVersion(text("ProtocolVersion").c_str());
    item.setEnableFlag(quenor::equalsIgnoreCase(flag, "true"));
    return item.getEnableFlag() || quenor::equalsIgnoreCase(flag, "false") || !element.attribute("EnableFlag");
}

}  // namespace

bool TrafficSnapshotPolicyXml::parseXmlString(const std::string& text, TrafficSnapshotPolicy& param) const {
    return parse(text, param);
}
void TrafficSnapshotPolicyXml::createXmlString(const TrafficSnapshotPolicy& param, std::string& text) const {
    text = vexcore::createXmlString(param);
}

bool SnapshotParamExXml::parseXmlString(const std::string& text, SnapshotParamEX& param) const {
    return parse(text, param);
}
void SnapshotParamExXml::createXmlString(const SnapshotParamEX& param, std::string& text) const {
    text = vexcore::createXmlString(param);
}

bool ProtocolConfigAbilityXml::parseXmlString(const std::string& text, ProtocolConfigAbility& param) const {
    return parse(text, param);
}
void ProtocolConfigAbilityXml::createXmlString(const ProtocolConfigAbility& param, std::string& text) const {
    text = vexcore::createXmlString(param);
}

bool ProtocolConfigParamXml::parseXmlString(const std::string& text, ProtocolConfigParam& param) const {
    return parse(text, param);
}
void ProtocolConfigParamXml::createXmlString(const ProtocolConfigParam& param, std::string& text) const {
    text = vexcore::createXmlString(param);
}

bool ProtocolConfigParamXml::parseXmlString(const std::string& text, std::vector<ProtocolConfigParam>& params) const {
    quenor::SafePointer<quenor::DomainXmlNode> node;
    if (!quenor::xmlStringToChildNode(text, listName, node)) return false;
    std::vector<ProtocolConfigParam> read;
    for (quenor::XmlElement element = node->getElement().firstChild(); element; element = element.next()) {
        if (element.name() != ProtocolConfigParam::form.name) continue;
        ProtocolConfigParamItem item;
        if (!readItem(element, item)) return false;
        read.emplace_back().setProtocolConfigParam(item);
    }
    params.insert(params.end(), read.begin(), read.end());
    return !read.empty();
}

bool ProtocolConfigParamXml::createXmlString(const std::vector<ProtocolConfigParam>& params, std::string& text) const {
    quenor::XmlTextWriter out(quenor::XmlTextWriter::Texts::asTheyAre);
    out.open(listName);
    for (const ProtocolConfigParam& param : params) {
        out.open(ProtocolConfigParam::form.name);
        quenor::writeXml(&param.getProtocolConfigParam(), ProtocolConfigParamItem::form, out);
        out.close();
    }
    out.close();
    text = out.text();
    return true;
}

}  // namespace vexcore
