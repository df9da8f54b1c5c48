#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/thread/SafePointer.h"
#include "platform/Export.h"

namespace pugi {
struct xml_node_struct;
}

namespace quenor {

class DomainXmlNode;
class XmlDocument;
class XmlElement;

/// One text can hold more nodes than the registry of safe pointers has places, so theirs take none there.
template <>
class VEXCORE_API SafePointer<DomainXmlNode> {
public:
    SafePointer() = default;
    explicit SafePointer(DomainXmlNode* node);

    DomainXmlNode* operator->() const;
    DomainXmlNode& operator*() const;
    bool isNull() const { return !node_; }
    DomainXmlNode* get() const { return node_.get(); }

private:
    std::shared_ptr<DomainXmlNode> node_;
};

/// An XML element of one's own, with everything below it. Children are handed out and taken in as copies, so a changed
/// child counts only once it is added. Results are false when an attribute or a child is missing.
class VEXCORE_API DomainXmlNode {
public:
    explicit DomainXmlNode(const std::string& name);
    DomainXmlNode(const DomainXmlNode& other);
    DomainXmlNode& operator=(const DomainXmlNode&) = delete;

    bool getName(std::string& name) const;

    /// A text that is no number leaves the value as it was, one that is neither "true" nor "false" likewise; an int
    /// then becomes 0, also when the attribute is missing.
    bool getProperty(const std::string& name, int& value) const;
    bool getProperty(const std::string& name, std::uint64_t& value) const;
    bool getProperty(const std::string& name, float& value) const;
    bool getProperty(const std::string& name, double& value) const;
    bool getProperty(const std::string& name, bool& value) const;
    bool getProperty(const std::string& name, std::string& value) const;

    bool setProperty(const std::string& name, int value) { return setProperty(name, std::to_string(value)); }
    bool setProperty(const std::string& name, std::uint64_t value) { return setProperty(name, std::to_string(value)); }
    bool setProperty(const std::string& name, float value) { return setProperty(name, static_cast<double>(value)); }
    bool setProperty(const std::string& name, double value);
    bool setProperty(const std::string& name, bool value) { return setProperty(name, value ? "true" : "false"); }
    bool setProperty(const std::string& name, const std::string& value);
    bool setProperty(const std::string& name, const char* value) { return setProperty(name, std::string(value)); }

    /// Append copies of the children, all of them or those of that name. Those of one call belong to one thread.
    bool getChildren(std::vector<SafePointer<DomainXmlNode>>& nodes) const;
    bool getChildren(const std::string& name, std::vector<SafePointer<DomainXmlNode>>& nodes) const;
    bool getChild(const std::string& name, SafePointer<DomainXmlNode>& node) const;
    void addChild(const SafePointer<DomainXmlNode>& node);
    void clearChildren();
    /// False only when there is no child at all.
    bool removeChildren(const std::string& name);

    // What applications have no use for.

    /// Copies the element.
    explicit DomainXmlNode(XmlElement element);
    /// An element of a document that no node but those made together with this one uses.
    DomainXmlNode(std::shared_ptr<XmlDocument> document, XmlElement element);
    XmlElement getElement() const;

private:
    const std::shared_ptr<XmlDocument> document_;
    pugi::xml_node_struct* const element_;
};

/// The first element of a text, whatever its name; false, with the node as it was, when the text can't be read.
VEXCORE_API bool xmlStringToNode(const std::string& text, SafePointer<DomainXmlNode>& node);
/// The first element of that name at the top of a text.
VEXCORE_API bool xmlStringToChildNode(const std::string& text, const std::string& name,
                                      SafePointer<DomainXmlNode>& node);
VEXCORE_API bool xmlNodeToString(const SafePointer<DomainXmlNode>& node, std::string& text);

}  // namespace quenor
