#pragma once

#include <map>
#include <string>
#include <vector>

namespace pelorus {

/// A message on its way, as operations.txt writes it down.
struct ExpectedItem {
    std::string className;
    bool list = false;
    bool enciphered = false;
    /// Field and value; a field without a name is the first one. Without fields it is the caller's message.
    std::vector<std::pair<std::string, std::string>> fields;
};

/// One line of operations.txt.
struct ExpectedOperation {
    std::string name;
    std::vector<std::string> arguments;
    int commandId = 0;
    int answerId = 0;
    std::string facade;
    std::vector<ExpectedItem> sent;

    ExpectedItem back;      ///< without a class when nothing comes back
    std::string backField;  ///< when only this field comes back
    bool first = false;     ///< when the first item of a list comes back
    int whenEmpty = 0;
    std::string note;
};

struct OperationTable {
    std::vector<ExpectedOperation> operations;
    std::map<std::string, std::vector<std::string>> enciphered;  ///< fields by class

    static const OperationTable& get();
};

}  // namespace pelorus
