#pragma once

#include <string>

#include "vexcore/DomainXmlNode.h"

namespace vexcore {

class ProtocolConfigAbility;
class ProtocolInfo;
class ProtocolType;

/// ProtocolConfigAbility as XML: the text in which it travels, or an element for a document of the application's own.
class VEXCORE_API ProtocolConfigAbilityXml {
public:
    /// False, with nothing changed, for what can't be read. An element without items changes nothing either.
    bool parseXmlString(const std::string& text, ProtocolConfigAbility& param) const;
    void createXmlString(const ProtocolConfigAbility& param, std::string& text) const;
    bool parse(const SafePointer<DomainXmlNode>& node, ProtocolConfigAbility& param) const;
    /// Makes an element, to which the node points then.
    void create(const ProtocolConfigAbility& param, SafePointer<DomainXmlNode>& node) const;

    // What such an element holds, each by itself.
    bool parseProtocolType(const SafePointer<DomainXmlNode>& node, ProtocolType& param) const;
    void createProtocolType(const ProtocolType& param, SafePointer<DomainXmlNode>& node) const;
    bool parseProtocolInfo(const SafePointer<DomainXmlNode>& node, ProtocolInfo& param) const;
    void createProtocolInfo(const ProtocolInfo& param, SafePointer<DomainXmlNode>& node) const;
};

}  // namespace vexcore
