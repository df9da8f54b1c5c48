#pragma once

#include <string>
#include <vector>

#include "platform/Export.h"

namespace vexcore {

class ProtocolConfigParam;

/// ProtocolConfigParam as the XML text in which it travels.
class VEXCORE_API ProtocolConfigParamXml {
public:
    /// False, with nothing changed, for a text that can't be read. An element without items changes nothing either.
    bool parseXmlString(const std::string& text, ProtocolConfigParam& param) const;
    void createXmlString(const ProtocolConfigParam& param, std::string& text) const;

    /// A list has a form of its own. What is read goes behind what the list holds; a list without items can't be read.
    bool parseXmlString(const std::string& text, std::vector<ProtocolConfigParam>& params) const;
    bool createXmlString(const std::vector<ProtocolConfigParam>& params, std::string& text) const;
};

}  // namespace vexcore
