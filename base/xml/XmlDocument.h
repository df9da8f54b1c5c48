#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "base/xml/XmlElement.h"

namespace pugi {
class xml_document;
}

namespace quenor {

/// Owns a tree of elements, parsed from a text or built up.
class XmlDocument {
public:
    XmlDocument();
    ~XmlDocument();
    XmlDocument(XmlDocument&&) noexcept;
    XmlDocument& operator=(XmlDocument&&) noexcept;

    /// Who asked for a text may be told more than what anybody sends.
    enum class Origin { anybody, answer };

    /// Parses text up to its first zero byte. False when it is not well-formed, has no root element or is beyond the
    /// limits of the settings; the document is then empty.
    bool parse(std::string_view text, Origin origin = Origin::anybody);
    XmlElement root() const;
    XmlElement addRoot(const std::string& name);
    /// Makes the root a copy of an element and of all below it.
    XmlElement addRoot(XmlElement element);

private:
    std::unique_ptr<pugi::xml_document> document_;
};

/// An element and what is below it as text: a tab for each level, an element a line, no declaration.
std::string printXml(XmlElement element);

}  // namespace quenor
