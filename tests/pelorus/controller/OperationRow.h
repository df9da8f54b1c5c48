#pragma once

#include <string>
#include <vector>

namespace pelorus {

/// A message on its way, as a row writes it down.
struct ExpectedItem {
    std::string className;
    bool list = false;
    bool enciphered = false;
    /// Field and value; a field without a name is the first one. Without fields it is the caller's message.
    std::vector<std::pair<std::string, std::string>> fields;
};

/// What an operation does, read from its row in Operations.cpp.
struct OperationRow {
    explicit OperationRow(std::string text);

    std::vector<std::string> arguments;
    bool channelMayBeLeftOut = false;  ///< it is the last argument then
    int commandId = 0;
    int answerId = 0;
    std::vector<ExpectedItem> sent;

    ExpectedItem back;      ///< without a class when nothing comes back
    std::string backField;  ///< when only this field comes back
    bool first = false;     ///< when the first item of a list comes back
    int whenEmpty = 0;
    std::string note;
};

}  // namespace pelorus
