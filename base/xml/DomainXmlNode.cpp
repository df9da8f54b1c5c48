#include "base/xml/DomainXmlNode.h"

#include <utility>

#include "base/text/Conversion.h"
#include "base/text/Numbers.h"

namespace quenor {
namespace {

SafePointer<DomainXmlNode> copyOf(XmlElement element) { return SafePointer<DomainXmlNode>(new DomainXmlNode(element)); }

bool takeOver(XmlDocument& document, XmlElement element, SafePointer<DomainXmlNode>& node) {
    if (element) node = SafePointer<DomainXmlNode>(new DomainXmlNode(std::move(document), element));
    return static_cast<bool>(element);
}

}  // namespace

bool DomainXmlNode::getName(std::string& name) const {
    if (element_.name().empty()) return false;
    name = element_.name();
    return true;
}

bool DomainXmlNode::getProperty(const std::string& name, std::string& value) const {
    const XmlAttribute attribute = element_.attribute(name);
    if (attribute) value = attribute.value();
    return static_cast<bool>(attribute);
}

bool DomainXmlNode::getProperty(const std::string& name, int& value) const {
    std::string text;
    const bool found = getProperty(name, text);
    value = leadingInt(text);
    return found;
}

bool DomainXmlNode::getProperty(const std::string& name, std::uint64_t& value) const {
    std::string text;
    const bool found = getProperty(name, text);
    if (beginsWithNumber(text)) value = leadingUnsigned(text);
    return found;
}

bool DomainXmlNode::getProperty(const std::string& name, double& value) const {
    std::string text;
    const bool found = getProperty(name, text);
    if (beginsWithNumber(text)) value = leadingDecimal(text);
    return found;
}

bool DomainXmlNode::getProperty(const std::string& name, float& value) const {
    double number = value;
    const bool found = getProperty(name, number);
    value = static_cast<float>(number);
    return found;
}

bool DomainXmlNode::getProperty(const std::string& name, bool& value) const {
    std::string text;
    const bool found = getProperty(name, text);
    stringToBool(text, value);
    return found;
}

bool DomainXmlNode::setProperty(const std::string& name, double value) { return setProperty(name, decimalText(value)); }

bool DomainXmlNode::setProperty(const std::string& name, const std::string& value) {
    element_.setAttribute(name, value);
    return true;
}

bool DomainXmlNode::getChildren(std::vector<SafePointer<DomainXmlNode>>& nodes) const {
    const std::size_t before = nodes.size();
    for (XmlElement child = element_.firstChild(); child; child = child.next()) nodes.push_back(copyOf(child));
    return nodes.size() > before;
}

bool DomainXmlNode::getChildren(const std::string& name, std::vector<SafePointer<DomainXmlNode>>& nodes) const {
    const std::size_t before = nodes.size();
    for (XmlElement child = element_.firstChild(); child; child = child.next()) {
        if (child.name() == name) nodes.push_back(copyOf(child));
    }
    return nodes.size() > before;
}

bool DomainXmlNode::getChild(const std::string& name, SafePointer<DomainXmlNode>& node) const {
    const XmlElement child = element_.child(name);
    if (child) node = copyOf(child);
    return static_cast<bool>(child);
}

void DomainXmlNode::clearChildren() {
    while (const XmlElement child = element_.firstChild()) element_.removeChild(child);
}

bool DomainXmlNode::removeChildren(const std::string& name) {
    if (!element_.firstChild()) return false;
    while (const XmlElement child = element_.child(name)) element_.removeChild(child);
    return true;
}

bool xmlStringToNode(const std::string& text, SafePointer<DomainXmlNode>& node) {
    XmlDocument document;
    return document.parse(text) && takeOver(document, document.root(), node);
}

bool xmlStringToChildNode(const std::string& text, const std::string& name, SafePointer<DomainXmlNode>& node) {
    XmlDocument document;
    if (!document.parse(text)) return false;
    XmlElement element = document.root();
    while (element && element.name() != name) element = element.next();
    return takeOver(document, element, node);
}

bool xmlNodeToString(const SafePointer<DomainXmlNode>& node, std::string& text) {
    text = printXml((*node).getElement());
    return true;
}

}  // namespace quenor
