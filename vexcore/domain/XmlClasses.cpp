// The classes by which an application reads and writes some records as XML by itself.
#include <utility>

#include "base/text/Strings.h"
#include "base/xml/XmlElement.h"
#include "base/xml/XmlWriter.h"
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

using Node = SafePointer<DomainXmlNode>;

constexpr const char* listName = "ProtocolConfigParamList";

template <class Record>
bool readNode(const Node& node, Record& record) {
    Record read;
    if (node.isNull() || !quenor::readXml(node->getElement(), Record::form, &read)) return false;
    record = std::move(read);
    return true;
}

template <class Record>
void makeNode(const Record& record, Node& node) {
    node = Node(new DomainXmlNode(Record::form.className));
    quenor::XmlTreeWriter out(node->getElement());
    quenor::writeXml(&record, Record::form, out);
}

template <class Record>
bool readDocument(const Node& node, Record& record) {
    return !node.isNull() && (!node->getElement().firstChild() || readNode(node, record));
}

template <class Record>
bool readText(const std::string& text, Record& record) {
    Node node;
    return xmlStringToChildNode(text, Record::form.name, node) && readDocument(node, record);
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

void writeItems(const std::vector<ProtocolConfigParam>& params, quenor::XmlWriter& out) {
    for (const ProtocolConfigParam& param : params) {
        out.open(ProtocolConfigParam::form.name);
        quenor::writeXml(&param.getProtocolConfigParam(), ProtocolConfigParamItem::form, out);
        out.close();
    }
}

}  // namespace

bool TrafficSnapshotPolicyXml::parseXmlString(const std::string& text, TrafficSnapshotPolicy& param) const {
    return readText(text, param);
}
void TrafficSnapshotPolicyXml::createXmlString(const TrafficSnapshotPolicy& param, std::string& text) const {
    text = vexcore::createXmlString(param);
}
bool TrafficSnapshotPolicyXml::parse(const Node& node, TrafficSnapshotPolicy& param) const {
    return readDocument(node, param);
}
void TrafficSnapshotPolicyXml::create(const TrafficSnapshotPolicy& param, Node& node) const { makeNode(param, node); }
bool TrafficSnapshotPolicyXml::parseSnapshotTriggerParameter(const Node& node, SnapshotTriggerParameter& param) const {
    return readNode(node, param);
}
void TrafficSnapshotPolicyXml::createSnapshotTriggerParameter(const SnapshotTriggerParameter& param, Node& node) const {
    makeNode(param, node);
}

bool SnapshotParamExXml::parseXmlString(const std::string& text, SnapshotParamEX& param) const {
    return readText(text, param);
}
void SnapshotParamExXml::createXmlString(const SnapshotParamEX& param, std::string& text) const {
    text = vexcore::createXmlString(param);
}
bool SnapshotParamExXml::parse(const Node& node, SnapshotParamEX& param) const { return readDocument(node, param); }
void SnapshotParamExXml::create(const SnapshotParamEX& param, Node& node) const { makeNode(param, node); }
bool SnapshotParamExXml::parseSnapshotStorageParam(const Node& node, SnapshotStorageParam& param) const {
    return readNode(node, param);
}
void SnapshotParamExXml::createSnapshotStorageParam(const SnapshotStorageParam& param, Node& node) const {
    makeNode(param, node);
}

bool ProtocolConfigAbilityXml::parseXmlString(const std::string& text, ProtocolConfigAbility& param) const {
    return readText(text, param);
}
void ProtocolConfigAbilityXml::createXmlString(const ProtocolConfigAbility& param, std::string& text) const {
    text = vexcore::createXmlString(param);
}
bool ProtocolConfigAbilityXml::parse(const Node& node, ProtocolConfigAbility& param) const {
    return readDocument(node, param);
}
void ProtocolConfigAbilityXml::create(const ProtocolConfigAbility& param, Node& node) const { makeNode(param, node); }
bool ProtocolConfigAbilityXml::parseProtocolType(const Node& node, ProtocolType& param) const {
    return readNode(node, param);
}
void ProtocolConfigAbilityXml::createProtocolType(const ProtocolType& param, Node& node) const {
    makeNode(param, node);
}
bool ProtocolConfigAbilityXml::parseProtocolInfo(const Node& node, ProtocolInfo& param) const {
    return readNode(node, param);
}
void ProtocolConfigAbilityXml::createProtocolInfo(const ProtocolInfo& param, Node& node) const {
    makeNode(param, node);
}

bool ProtocolConfigParamXml::parseXmlString(const std::string& text, ProtocolConfigParam& param) const {
    return readText(text, param);
}
void ProtocolConfigParamXml::createXmlString(const ProtocolConfigParam& param, std::string& text) const {
    text = vexcore::createXmlString(param);
}
bool ProtocolConfigParamXml::parse(const Node& node, ProtocolConfigParam& param) const {
    return readDocument(node, param);
}
void ProtocolConfigParamXml::create(const ProtocolConfigParam& param, Node& node) const { makeNode(param, node); }
bool ProtocolConfigParamXml::parseProtocolConfigParamItem(const Node& node, ProtocolConfigParamItem& param) const {
    return readNode(node, param);
}
void ProtocolConfigParamXml::createProtocolConfigParamItem(const ProtocolConfigParamItem& param, Node& node) const {
    makeNode(param, node);
}

bool ProtocolConfigParamXml::parseXmlString(const std::string& text, std::vector<ProtocolConfigParam>& params) const {
    Node node;
    return xmlStringToChildNode(text, listName, node) && parseDomainXmlNode(node, params);
}

bool ProtocolConfigParamXml::createXmlString(const std::vector<ProtocolConfigParam>& params, std::string& text) const {
    quenor::XmlTextWriter out(quenor::XmlTextWriter::Texts::asTheyAre);
    out.open(listName);
    writeItems(params, out);
    out.close();
    text = out.text();
    return true;
}

bool ProtocolConfigParamXml::parseDomainXmlNode(const Node& node, std::vector<ProtocolConfigParam>& params) const {
    if (node.isNull()) return false;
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

bool ProtocolConfigParamXml::createDomainXmlNode(const std::vector<ProtocolConfigParam>& params,
                                                 const Node& node) const {
    if (node.isNull()) return false;
    quenor::XmlTreeWriter out(node->getElement());
    writeItems(params, out);
    return true;
}

}  // namespace vexcore
