#pragma once

#include <string>
#include <vector>

#include "vexcore/DomainXmlNode.h"

namespace vexcore {

class ProtocolConfigParam;
class ProtocolConfigParamItem;

/// ProtocolConfigParam as XML: the text in which it travels, or an element for a document of the application's own.
class VEXCORE_API ProtocolConfigParamXml {
public:
    /// False, with nothing changed, for what can't be read. An element without items changes nothing either.
    bool parseXmlString(const std::string& text, ProtocolConfigParam& param) const;
    void createXmlString(const ProtocolConfigParam& param, std::string& text) const;
    bool parse(const SafePointer<DomainXmlNode>& node, ProtocolConfigParam& param) const;
    /// Makes an element, to which the node points then.
    void create(const ProtocolConfigParam& param, SafePointer<DomainXmlNode>& node) const;

    // What such an element holds, each by itself.
    bool parseProtocolConfigParamItem(const SafePointer<DomainXmlNode>& node, ProtocolConfigParamItem& param) const;
    void createProtocolConfigParamItem(const ProtocolConfigParamItem& param, SafePointer<DomainXmlNode>& node) const;

    /// A list has a form of its own. What is read goes behind what the list holds; a list without items can't be read.
    bool parseXmlString(const std::string& text, std::vector<ProtocolConfigParam>& params) const;
    bool createXmlString(const std::vector<ProtocolConfigParam>& params, std::string& text) const;
    bool parseDomainXmlNode(const SafePointer<DomainXmlNode>& node, std::vector<ProtocolConfigParam>& params) const;
    /// Adds the items to an element; false without one.
    bool createDomainXmlNode(const std::vector<ProtocolConfigParam>& params,
                             const SafePointer<DomainXmlNode>& node) const;
};

}  // namespace vexcore
