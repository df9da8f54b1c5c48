#include "base/xml/DomainXmlNode.h"

#include <utility>

#include "base/text/Conversion.h"
#include "base/text/Numbers.h"
#include "base/xml/XmlDocument.h"

namespace quenor {
namespace {

using Node = SafePointer<DomainXmlNode>;

/// The first element at the top of a text that is wanted.
template <class Wanted>
bool readNode(const std::string& text, Node& node, Wanted wanted) {
    auto document = std::make_shared<XmlDocument>();
    if (!document->parse(text)) return false;
    XmlElement element = document->root();
    while (element && !wanted(element)) element = element.next();
    if (element) node = Node(new DomainXmlNode(std::move(document), element));
    return static_cast<bool>(element);
}

bool any(XmlElement) { return true; }

/// Copies of those children that are wanted.
template <class Wanted>
bool appendCopies(XmlElement parent, std::vector<Node>& nodes, Wanted wanted) {
    const std::size_t before = nodes.size();
    const auto copies = std::make_shared<XmlDocument>();  // one for all: each takes 32 KiB at least
    for (XmlElement child = parent.firstChild(); child; child = child.next()) {
        if (wanted(child)) nodes.push_back(Node(new DomainXmlNode(copies, copies->addRoot(child))));
    }
    return nodes.size() > before;
}

}  // namespace

Node::SafePointer(DomainXmlNode* node) : node_(node) {
    if (!node) reportSafePointer(typeName<DomainXmlNode>(), "Construct from NULL original pointer");
}

DomainXmlNode* Node::operator->() const {
    if (!node_) reportSafePointer(typeName<DomainXmlNode>(), "Use NULL pointer ->");
    return node_.get();
}

DomainXmlNode& Node::operator*() const {
    if (!node_) reportSafePointer(typeName<DomainXmlNode>(), "Use NULL pointer *");
    return *node_;
}

DomainXmlNode::DomainXmlNode(const std::string& name)
    : document_(std::make_shared<XmlDocument>()), element_(document_->addRoot(name).get()) {}
DomainXmlNode::DomainXmlNode(const DomainXmlNode& other) : DomainXmlNode(other.getElement()) {}
DomainXmlNode::DomainXmlNode(XmlElement element)
    : document_(std::make_shared<XmlDocument>()), element_(document_->addRoot(element).get()) {}
DomainXmlNode::DomainXmlNode(std::shared_ptr<XmlDocument> document, XmlElement element)
    : document_(std::move(document)), element_(element.get()) {}

XmlElement DomainXmlNode::getElement() const { return XmlElement(element_); }

bool DomainXmlNode::getName(std::string& name) const {
    if (getElement().name().empty()) return false;
    name = getElement().name();
    return true;
}

bool DomainXmlNode::getProperty(const std::string& name, std::string& value) const {
    const XmlAttribute attribute = getElement().attribute(name);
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
    getElement().setAttribute(name, value);
    return true;
}

bool DomainXmlNode::getChildren(std::vector<Node>& nodes) const { return appendCopies(getElement(), nodes, any); }

bool DomainXmlNode::getChildren(const std::string& name, std::vector<Node>& nodes) const {
    return appendCopies(getElement(), nodes, [&](XmlElement child) { return child.name() == name; });
}

bool DomainXmlNode::getChild(const std::string& name, Node& node) const {
    const XmlElement child = getElement().child(name);
    if (child) node = Node(new DomainXmlNode(child));
    return static_cast<bool>(child);
}

void DomainXmlNode::addChild(const Node& node) { getElement().addCopy(node->getElement()); }

void DomainXmlNode::clearChildren() {
    while (const XmlElement child = getElement().firstChild()) getElement().removeChild(child);
}

bool DomainXmlNode::removeChildren(const std::string& name) {
    if (!getElement().firstChild()) return false;
    while (const XmlElement child = getElement().child(name)) getElement().removeChild(child);
    return true;
}

bool xmlStringToNode(const std::string& text, Node& node) { return readNode(text, node, any); }

bool xmlStringToChildNode(const std::string& text, const std::string& name, Node& node) {
    return readNode(text, node, [&](XmlElement element) { return element.name() == name; });
}

bool xmlNodeToString(const Node& node, std::string& text) {
    text = printXml((*node).getElement());
    return true;
}

}  // namespace quenor
