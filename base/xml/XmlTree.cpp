// The one source file that works on pugixml: everything else sees elements and documents.
#include <pugixml.hpp>

#include <algorithm>

#include "base/Settings.h"
#include "base/log/DebugPrinter.h"
#include "base/text/Encoding.h"
#include "base/xml/XmlDocument.h"
#include "base/xml/XmlElement.h"
#include "base/xml/XmlWriter.h"

namespace quenor {
namespace {

pugi::xml_node node(XmlElement element) { return pugi::xml_node(element.get()); }

XmlElement element(pugi::xml_node node) { return XmlElement(node.internal_object()); }

/// The node itself or the next one beside it that is an element.
XmlElement elementFrom(pugi::xml_node node) {
    while (node && node.type() != pugi::node_element) node = node.next_sibling();
    return element(node);
}

/// Stops at the first element that lies too deep. Printing indents each line by its depth, and removing calls itself.
struct DepthLimit : pugi::xml_tree_walker {
    explicit DepthLimit(std::size_t levels) : levels_(levels) {}
    bool for_each(pugi::xml_node& node) override {
        return node.type() != pugi::node_element || static_cast<std::size_t>(depth()) < levels_;
    }

private:
    std::size_t levels_;
};

void print(pugi::xml_node element, XmlTextWriter& out) {
    out.open(element.name());
    for (const pugi::xml_attribute attribute : element.attributes()) {
        const std::string_view value = attribute.value();
        out.attribute(attribute.name(), value, value.find('"') == value.npos ? '"' : '\'');  // as trees always went out
    }
    for (const pugi::xml_node child : element.children()) {
        if (child.type() == pugi::node_element) {
            print(child, out);
        } else if (child.type() == pugi::node_comment) {
            out.line("<!--" + std::string(child.value()) + "-->");
        } else {
            out.content(child.value());
        }
    }
    out.close();
}

bool isWithinLimits(std::string_view text, XmlDocument::Origin origin) {
    const Settings& settings = Settings::instance();
    std::size_t bytes = settings.xmlBytes, tags = settings.xmlTags;
    if (origin == XmlDocument::Origin::answer && settings.messageBytes > bytes) {
        tags = static_cast<std::size_t>(static_cast<double>(tags) * settings.messageBytes /
                                        std::max<std::size_t>(bytes, 1));
        bytes = settings.messageBytes;
    }
    // Each node takes far more memory than its text, and none begins without this character.
    const auto found = static_cast<std::size_t>(std::ranges::count(text, '<'));
    if (text.size() <= bytes && found <= tags) return true;
    DebugPrinter::print(1, "XML of %zu bytes with %zu tags is beyond the limits of %zu and %zu\n", text.size(), found,
                        bytes, tags);
    return false;
}

}  // namespace

std::string_view XmlAttribute::name() const { return pugi::xml_attribute(attribute_).name(); }
std::string XmlAttribute::value() const { return pugi::xml_attribute(attribute_).value(); }
XmlAttribute XmlAttribute::next() const {
    return XmlAttribute(pugi::xml_attribute(attribute_).next_attribute().internal_object());
}

std::string_view XmlElement::name() const { return node(*this).name(); }
XmlAttribute XmlElement::firstAttribute() const {
    return XmlAttribute(node(*this).first_attribute().internal_object());
}
XmlAttribute XmlElement::attribute(const std::string& name) const {
    return XmlAttribute(node(*this).attribute(name.c_str()).internal_object());
}

std::string XmlElement::text() const { return node(*this).child_value(); }
XmlElement XmlElement::firstChild() const { return elementFrom(node(*this).first_child()); }
XmlElement XmlElement::child(const std::string& name) const { return element(node(*this).child(name.c_str())); }
XmlElement XmlElement::next() const { return elementFrom(node(*this).next_sibling()); }

void XmlElement::setAttribute(const std::string& name, const std::string& value) const {
    pugi::xml_attribute attribute = node(*this).attribute(name.c_str());
    if (!attribute) attribute = node(*this).append_attribute(name.c_str());
    attribute.set_value((isValidUtf8(value) ? value : dbcsToUtf8(value)).c_str());
}

XmlElement XmlElement::addChild(const std::string& name) const {
    return quenor::element(node(*this).append_child(name.c_str()));
}

XmlElement XmlElement::addCopy(XmlElement element) const {
    return quenor::element(node(*this).append_copy(node(element)));
}

void XmlElement::removeChild(XmlElement child) const { node(*this).remove_child(node(child)); }

XmlDocument::XmlDocument() : document_(std::make_unique<pugi::xml_document>()) {}
XmlDocument::~XmlDocument() = default;
XmlDocument::XmlDocument(XmlDocument&&) noexcept = default;
XmlDocument& XmlDocument::operator=(XmlDocument&&) noexcept = default;

bool XmlDocument::parse(std::string_view text, Origin origin) {
    const Settings& settings = Settings::instance();
    text = text.substr(0, text.find('\0'));
    document_->reset();
    if (!isWithinLimits(text, origin)) return false;

    // Texts in code page 936 are read as they are: no byte of a longer letter looks like markup there. Line ends and
    // tabs in values stay too.
    constexpr unsigned what = pugi::parse_escapes | pugi::parse_comments | pugi::parse_cdata | pugi::parse_trim_pcdata;
    DepthLimit limit(settings.xmlDepth);
    if (document_->load_buffer(text.data(), text.size(), what, pugi::encoding_utf8) && document_->traverse(limit)) {
        return true;
    }
    document_->reset();
    return false;
}

XmlElement XmlDocument::root() const { return elementFrom(document_->first_child()); }

XmlElement XmlDocument::addRoot(const std::string& name) { return element(document_->append_child(name.c_str())); }

XmlElement XmlDocument::addRoot(XmlElement element) { return quenor::element(document_->append_copy(node(element))); }

std::string printXml(XmlElement element) {
    XmlTextWriter out(XmlTextWriter::Texts::asTheyAre);
    print(node(element), out);
    return out.text();
}

}  // namespace quenor
