#include "pelorus/controller/SDKNormalXmlBodyParser.h"

#include "base/log/DebugPrinter.h"
#include "base/xml/MaskSecrets.h"
#include "base/xml/XmlDocument.h"
#include "base/xml/XmlWriter.h"
#include "pelorus/domain/DomainElement.h"
#include "pelorus/domain/DomainFactory.h"

namespace pelorus {
namespace {

constexpr std::string_view declaration = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n";

void trace(std::string_view text) {
    if (quenor::DebugPrintSettings::instance().getLevel() < 3) return;
    quenor::DebugPrinter::print(3, "%s \n", quenor::maskSecrets(text, secretNames()).c_str());
}

}  // namespace

bool SDKNormalXmlBodyParser::createCommandBody(const BodyList& messages, std::string& body) const {
    quenor::XmlTextWriter xml;
    xml.open("Parameters");
    xml.attribute("Version", "1");
    for (const auto& message : messages) {
        std::string name;
        if (!DomainFactory::getDomainName(*message, name)) continue;
        xml.open(name);
        domainToXmlNode(*message, xml);
        xml.close();
    }
    xml.close();
    trace(xml.text());
    body = declaration;
    body += xml.text();
    return true;
}

bool SDKNormalXmlBodyParser::parseCommandBody(std::string_view body, BodyList& messages) const {
    trace(body);
    quenor::XmlDocument document;
    if (!document.parse(body)) return false;
    for (auto element = document.root().firstChild(); element; element = element.next()) {
        auto message = DomainFactory::create(std::string(element.name()));
        if (!message) continue;
        if (!xmlNodeToDomain(element, *message)) return false;
        messages.push_back(std::move(message));
    }
    return true;
}

}  // namespace pelorus
