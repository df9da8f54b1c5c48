#pragma once

#include <string>

#include "platform/Export.h"

namespace vexcore {

class ProtocolConfigAbility;

/// ProtocolConfigAbility as the XML text in which it travels.
class VEXCORE_API ProtocolConfigAbilityXml {
public:
    /// False, with nothing changed, for a text that can't be read. An element without items changes nothing either.
    bool parseXmlString(const std::string& text, ProtocolConfigAbility& param) const;
    void createXmlString(const ProtocolConfigAbility& param, std::string& text) const;
};

}  // namespace vexcore
