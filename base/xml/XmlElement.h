#pragma once

#include <string>
#include <string_view>

class TiXmlAttribute;
class TiXmlElement;

namespace quenor {

/// One attribute of an element; false when there is none.
class XmlAttribute {
public:
    explicit XmlAttribute(const TiXmlAttribute* attribute = nullptr) : attribute_(attribute) {}
    explicit operator bool() const { return attribute_ != nullptr; }

    const std::string& name() const;
    const std::string& value() const;
    XmlAttribute next() const;

private:
    const TiXmlAttribute* attribute_;
};

/// A look at one element of a tree that somebody else owns; false when there is none. Copies look at the same element.
class XmlElement {
public:
    explicit XmlElement(TiXmlElement* element = nullptr) : element_(element) {}
    explicit operator bool() const { return element_ != nullptr; }
    TiXmlElement* get() const { return element_; }

    const std::string& name() const;
    XmlAttribute firstAttribute() const;
    XmlAttribute attribute(const std::string& name) const;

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
    TiXmlElement* element_;
};

}  // namespace quenor
