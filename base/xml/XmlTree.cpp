// The one source file that works on TinyXML: everything else sees elements and documents.
#include <tinyxml.h>

#include "base/Settings.h"
#include "base/text/CharSet.h"
#include "base/xml/XmlDocument.h"
#include "base/xml/XmlElement.h"
#include "base/xml/XmlLimits.h"

namespace quenor {

const std::string& XmlAttribute::name() const { return attribute_->NameTStr(); }
const std::string& XmlAttribute::value() const { return attribute_->ValueStr(); }
XmlAttribute XmlAttribute::next() const { return XmlAttribute(attribute_->Next()); }

const std::string& XmlElement::name() const { return element_->ValueStr(); }
XmlAttribute XmlElement::firstAttribute() const { return XmlAttribute(element_->FirstAttribute()); }

XmlAttribute XmlElement::attribute(const std::string& name) const {
    for (XmlAttribute attribute = firstAttribute(); attribute; attribute = attribute.next()) {
        if (attribute.name() == name) return attribute;
    }
    return XmlAttribute();
}

XmlElement XmlElement::firstChild() const { return XmlElement(element_->FirstChildElement()); }
XmlElement XmlElement::child(const std::string& name) const { return XmlElement(element_->FirstChildElement(name)); }
XmlElement XmlElement::next() const { return XmlElement(element_->NextSiblingElement()); }

void XmlElement::setAttribute(const std::string& name, const std::string& value) const {
    element_->SetAttribute(name, isValidUtf8(value) ? value : dbcsToUtf8(value));
}

XmlElement XmlElement::addChild(const std::string& name) const {
    return XmlElement(element_->LinkEndChild(new TiXmlElement(name))->ToElement());
}

XmlElement XmlElement::addCopy(XmlElement element) const {
    return XmlElement(element_->LinkEndChild(element.get()->Clone())->ToElement());
}

void XmlElement::removeChild(XmlElement child) const { element_->RemoveChild(child.get()); }

XmlDocument::XmlDocument() : document_(std::make_unique<TiXmlDocument>()) {}
XmlDocument::~XmlDocument() = default;
XmlDocument::XmlDocument(XmlDocument&&) noexcept = default;
XmlDocument& XmlDocument::operator=(XmlDocument&&) noexcept = default;

bool XmlDocument::parse(std::string_view text) {
    const std::string whole(text.substr(0, text.find('\0')));
    document_ = std::make_unique<TiXmlDocument>();
    document_->SetTabSize(0);  // counting rows and columns takes a third of the time, and nobody asks for them
    if (!isWithinXmlLimits(whole, Settings::instance())) return false;
    // A text in another character set is read byte by byte: taken for UTF-8, one letter could swallow a closing quote.
    document_->Parse(whole.c_str(), nullptr, isValidUtf8(whole) ? TIXML_ENCODING_UTF8 : TIXML_ENCODING_LEGACY);
    return !document_->Error() && root();
}

XmlElement XmlDocument::root() const { return XmlElement(document_->RootElement()); }

XmlElement XmlDocument::addRoot(const std::string& name) {
    return XmlElement(document_->LinkEndChild(new TiXmlElement(name))->ToElement());
}

XmlElement XmlDocument::addRoot(XmlElement element) {
    return XmlElement(document_->LinkEndChild(element.get()->Clone())->ToElement());
}

std::string XmlDocument::print() const { return printXml(root()); }

std::string printXml(XmlElement element) {
    TiXmlPrinter printer;
    printer.SetIndent("\t");
    element.get()->Accept(&printer);
    return printer.Str();
}

}  // namespace quenor
