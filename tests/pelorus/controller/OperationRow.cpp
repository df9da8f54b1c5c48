#include "tests/pelorus/controller/OperationRow.h"

#include <algorithm>
#include <sstream>

namespace pelorus {
namespace {

std::vector<std::string> split(const std::string& text, char separator) {
    std::vector<std::string> parts;
    std::istringstream in(text);
    for (std::string part; std::getline(in >> std::ws, part, separator);) parts.push_back(part);
    return parts;
}

/// Cuts text at a separator and gives what follows it.
std::string cut(std::string& text, const std::string& separator) {
    const std::size_t at = text.find(separator);
    if (at == std::string::npos) return {};
    const std::string rest = text.substr(at + separator.size());
    text.resize(at);
    return rest;
}

/// [Class(Field=value,Field=value)]*
ExpectedItem readItem(std::string text) {
    ExpectedItem item;
    item.enciphered = text.ends_with('*');
    item.list = text.starts_with('[');
    std::erase_if(text, [](char c) { return c == '*' || c == '[' || c == ']' || c == ')'; });
    const std::string fields = cut(text, "(");
    for (std::string field : split(fields, ',')) {
        const std::string value = cut(field, "=");
        item.fields.emplace_back(field, value);
    }
    if (text.find('=') != std::string::npos) item.fields.emplace_back("", cut(text, "="));
    item.className = text;
    return item;
}

void readBack(std::string text, OperationRow& operation) {
    operation.note = cut(text, "; ");
    if (text == "nothing") return;
    operation.first = text.starts_with("first ");
    if (operation.first) text.erase(0, 6);
    const std::string whenEmpty = cut(text, " or ");
    if (operation.first) operation.whenEmpty = std::stoi(whenEmpty);
    operation.back = readItem(text);
    operation.backField = cut(operation.back.className, ".");
}

}  // namespace

OperationRow::OperationRow(std::string text) {
    readBack(cut(text, " -> "), *this);
    std::istringstream in(cut(text, ")"));
    arguments = split(text.substr(1), ',');
    channelMayBeLeftOut = !arguments.empty() && arguments.back() == "channel=-1";
    if (channelMayBeLeftOut) arguments.back() = "channel";
    in >> commandId >> answerId;
    for (std::string item; in >> item;) {
        if (item != "nothing") sent.push_back(readItem(item));
    }
}

}  // namespace pelorus
