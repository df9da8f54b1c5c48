#pragma once

#include <string>
#include <string_view>

namespace pugi {
struct xml_attribute_struct;
struct xml_node_struct;
}  // namespace pugi

namespace quenor {

/// One attribute of an element; false when there is none.
class XmlAttribute {
public:
    explicit XmlAttribute(pugi::xml_attribute_struct* attribute = nullptr) : attribute_(attribute) {}
    explicit operator bool() const { return attribute_ != nullptr; }

    std::string_view name() const;
    std::string value() const;
    XmlAttribute next() const;

private:
    pugi::xml_attribute_struct* attribute_;
};

/// A look at one element of a tree that somebody else owns; false when there is none. Copies look at the same element.
class XmlElement {
public:
    explicit XmlElement(pugi::xml_node_struct* element = nullptr) : element_(element) {}
    explicit operator bool() const { return element_ != nullptr; }
    pugi::xml_node_struct* get() const { return element_; }

    std::string_view name() const;
    XmlAttribute firstAttribute() const;
    XmlAttribute attribute(const std::string& name) const;

    /// Its first text; comments and elements are none.
    std::string text() const;
    XmlElement firstChild() const;
    XmlElement child(const std::string& name) const;
    /// The next element beside this one.
    XmlElement next() const;

    /// Replaces an attribute of that name or appends one. A text that is no UTF-8 is taken for code page 936, since one
    /// such byte can make a whole document unreadable.
    void setAttribute(const std::string& name, const std::string& value) const;
    XmlElement addChild(const std::string& name) const;
    /// Appends a copy of an element and of all below it.
    XmlElement addCopy(XmlElement element) const;
    void removeChild(XmlElement child) const;

private:
    pugi::xml_node_struct* element_;
};

}  // namespace quenor
