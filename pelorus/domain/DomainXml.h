#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/thread/SafePointer.h"
#include "base/xml/DomainXmlNode.h"
#include "pelorus/domain/DomainTypes.h"

namespace pelorus {

using XmlNode = quenor::SafePointer<quenor::DomainXmlNode>;

/// Writes and reads messages of one type, single or list, at a node. An empty node or a message of another class gives
/// false and changes nothing; so does, when reading, a node that doesn't hold such a message.
class IDomainXml {
public:
    explicit IDomainXml(const DomainType& type) : type_(type) {}
    virtual ~IDomainXml() = default;

    virtual bool createDomainXmlNode(const BaseDomain* domain, const XmlNode& node) const;
    virtual bool parseDomainXmlNode(const XmlNode& node, BaseDomain* domain) const;

    /// Whether the message, or the type that a list holds, has the expected number. isList tells which.
    static bool checkDomainType(const BaseDomain& domain, int expected, bool& isList);

private:
    bool fits(const BaseDomain* domain, const XmlNode& node) const;

    DomainType type_;
};

/// Reading and writing for code that knows the class.
template <class Record>
class DomainXml : public IDomainXml {
public:
    DomainXml() : IDomainXml(domainType<Record>(false)) {}
    using IDomainXml::createDomainXmlNode;
    using IDomainXml::parseDomainXmlNode;

    bool createDomainXmlNode(const std::vector<Record>& items, const XmlNode& node) const {
        const DomainVectorContainer<Record> list(items);
        return createDomainXmlNode(&list, node);
    }
    bool parseDomainXmlNode(const XmlNode& node, std::vector<Record>& items) const {
        DomainVectorContainer<Record> list;
        if (!parseDomainXmlNode(node, &list)) return false;
        items = list.getItems();
        return true;
    }

    // One message as a text, in an element that is named after the class. Both change nothing when they give false.
    bool createXmlString(const Record& record, std::string& text) const {
        const XmlNode node(new quenor::DomainXmlNode(Record::form.className));
        return createDomainXmlNode(&record, node) && quenor::xmlNodeToString(node, text);
    }
    bool parseXmlString(const std::string& text, Record& record) const {
        XmlNode node;
        return quenor::xmlStringToChildNode(text, Record::form.className, node) && parseDomainXmlNode(node, &record);
    }
};

class DomainXmlFactory {
public:
    /// Null, with a line in the trace, for a type that no factory makes.
    static std::unique_ptr<IDomainXml> createDomainXml(int domainId);
};

}  // namespace pelorus
