#pragma once

#include "pelorus/controller/ICommandBodyParser.h"

namespace pelorus {

/// The usual body: an XML document with an element for each message. Messages and elements without a name in the
/// factory are passed over.
class SDKNormalXmlBodyParser : public ICommandBodyParser {
public:
    bool createCommandBody(const BodyList& messages, std::string& body) const override;
    bool parseCommandBody(std::string_view body, BodyList& messages) const override;
};

}  // namespace pelorus
