#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "pelorus/controller/BodyList.h"

namespace pelorus {

/// Turns the messages of a command into its body, and back.
class ICommandBodyParser {
public:
    virtual ~ICommandBodyParser() = default;

    /// False when the messages don't make such a body.
    virtual bool createCommandBody(const BodyList& messages, std::string& body) const = 0;
    /// Appends the messages. False when the body can't be read; what has been appended is then of no use.
    virtual bool parseCommandBody(std::string_view body, BodyList& messages) const = 0;
};

/// The parser for the body of a command: XML for most of them.
std::unique_ptr<ICommandBodyParser> createBodyParser(int commandId);
bool hasXmlBody(int commandId);

}  // namespace pelorus
