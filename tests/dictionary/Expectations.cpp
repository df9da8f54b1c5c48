#include "tests/dictionary/Expectations.h"

#include <algorithm>
#include <fstream>
#include <sstream>
#include <stdexcept>

#include "tests/TestFolder.h"

namespace pelorus::expected {
namespace {

/// Splits "a=b" into its halves; a word without "=" has an empty second one.
std::pair<std::string, std::string> halves(const std::string& word) {
    const std::size_t equals = word.find('=');
    return {word.substr(0, equals), equals == std::string::npos ? "" : word.substr(equals + 1)};
}

Message readHead(std::istringstream& words) {
    Message message;
    std::string number;
    words >> number >> message.className;
    message.number = number == "-" ? 0 : std::stoi(number);
    message.name = message.itemName = message.className;
    std::string list;
    for (std::string word; words >> word;) {
        const auto [key, value] = halves(word);
        if (key == "as") words >> message.name;
        if (key == "by-number") message.byNumber = true;
        if (key == "nested") message.nested = true;
        if (key == "item") message.itemName = value;
        if (key == "list") list = value;
    }
    message.listName = list.empty() ? message.name + "List" : list;
    return message;
}

Field readField(std::istringstream& words) {
    static const std::map<std::string, std::size_t> furtherNames{{"child", 1},  {"children", 1}, {"inline", 1},
                                                                 {"values", 2}, {"map", 3},      {"mask", 1}};
    Field field;
    words >> field.kind >> field.name;
    if (const std::size_t slash = field.name.rfind('/'); slash != std::string::npos) {
        field.path = field.name.substr(0, slash);
        field.name.erase(0, slash + 1);
    }
    const auto further = furtherNames.find(field.kind);
    field.names.resize(further == furtherNames.end() ? 0 : further->second);
    for (std::string& name : field.names) words >> name;
    for (std::string word; words >> word;) field.words.insert(halves(word));
    return field;
}

std::vector<Message> readMessages(const std::string& path) {
    std::ifstream file(path);
    if (!file) throw std::runtime_error("cannot read " + path);
    std::vector<Message> all;
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line);
        if (line.empty() || line[0] == '#') continue;
        if (line[0] != ' ')
            all.push_back(readHead(words));
        else
            all.back().fields.push_back(readField(words));
    }
    return all;
}

std::string zero(const Field& field) {
    if (field.kind == "bool") return "false";
    if (field.kind == "float" || field.kind == "double") return "0.000000";
    return field.kind == "text" || field.kind == "csv" ? "" : "0";
}

/// Makes values that differ from one another. The texts need escapes and more than ASCII.
class Filler {
public:
    Filler(int round, bool excess) : round_(round), excess_(excess) {}

    Element fill(const Message& message, const std::string& name) {
        Element element{name, {}, {}};
        for (const Field& field : message.fields) fillField(field, element.at(field.path));
        return element;
    }

private:
    void fillField(const Field& field, Element& element) {
        if (field.isAttribute()) {
            element.attributes.emplace_back(field.name, value(field.kind, field.word("max", "")));
        } else if (field.kind == "mask") {
            element.attributes.emplace_back(field.name, "3");
            element.attributes.emplace_back(field.names[0], std::to_string(1000 + ++count_ % 9000));
        } else if (field.kind == "child") {
            element.children.push_back(fill(message(field.names[0]), field.name));
        } else if (field.kind == "inline") {
            for (int i = 0; i < 2; ++i) element.children.push_back(fill(message(field.names[0]), field.name));
        } else {
            fillList(field, element.add(field.name));
        }
    }

    void fillList(const Field& field, Element& list) {
        if (field.kind == "children") {
            const Message& item = message(field.names[0]);
            for (int i = 0; i < 2; ++i) list.children.push_back(fill(item, item.itemName));
        } else if (field.kind == "map") {
            const std::string key = value("text");
            for (const char* end : {"a", "b"}) {
                list.add(field.names[0]).attributes = {{field.names[1], key + end}, {field.names[2], value("text")}};
            }
        } else {
            const std::string common = field.has("sorted") ? value("text") : "";
            for (int i = 0; i < std::stoi(field.word("count", "2")); ++i) {
                const std::string text = field.has("sorted") ? common + std::to_string(i) : value(field.names[1]);
                list.add(field.names[0]).attributes = {{field.names[0], text}};
            }
        }
    }

    std::string value(const std::string& kind, const std::string& max = "") {
        const int n = ++count_;
        if (kind == "bool") return n >> round_ & 1 ? "true" : "false";
        if (kind == "text") return "\u00e4\"&" + std::to_string(n % 10000);
        if (kind == "float") return std::to_string(n) + ".250000";
        if (kind == "double") return std::to_string(1'000'000'000 + n) + ".250000";
        if (kind == "coordinate") return std::to_string(n) + (n % 2 ? ".500000" : "");
        if (kind == "csv") return std::to_string(n) + ",-1," + std::to_string(n + 1);
        if (kind == "u8") return std::to_string(255 - n % 250 + (excess_ ? 256 : 0));
        if (kind == "u16") return std::to_string(65535 - n % 60000 + (excess_ ? 65536 : 0));
        if (kind == "i64") return std::to_string(5'000'000'000 + n);
        if (!max.empty()) return std::to_string(1 + n % std::stoi(max));
        return std::to_string(n % 2 ? -2'000'000'000 + n : 2'000'000'000 - n);
    }

    int round_;
    bool excess_;
    int count_ = 0;
};

/// A message whose attributes have the value that the given word of their line names.
Element plain(const Message& message, const std::string& name, const std::string& word) {
    Element element{name, {}, {}};
    for (const Field& field : message.fields) {
        Element& holder = element.at(field.path);
        if (field.isAttribute() || field.kind == "mask") {
            if (!field.has("if-set")) holder.attributes.emplace_back(field.name, field.word(word, zero(field)));
        } else if (field.kind == "child") {
            Element child = fresh(expected::message(field.names[0]), field.name);
            for (auto& [key, value] : child.attributes) value = field.word(key, value);
            holder.children.push_back(child);
        } else if (field.kind != "inline") {
            Element& list = holder.add(field.name);
            for (int i = 0; i < std::stoi(field.word("count", "0")); ++i) {
                list.add(field.names[0]).attributes = {{field.names[0], "0"}};
            }
        }
    }
    return element;
}

}  // namespace

std::string Field::word(const std::string& word, const std::string& otherwise) const {
    const auto found = words.find(word);
    return found == words.end() ? otherwise : found->second;
}

bool Field::isAttribute() const { return names.empty(); }

const std::vector<Message>& messages() {
    static const std::vector<Message> all = readMessages(testFolder() + "/dictionary/messages.txt");
    return all;
}

const Message& message(const std::string& className) {
    static const std::map<std::string, const Message*> byClass = [] {
        std::map<std::string, const Message*> index;
        for (const Message& message : messages()) index[message.className] = &message;
        return index;
    }();
    return *byClass.at(className);
}

Element filled(const Message& message, const std::string& name, int round, bool excess) {
    return Filler(round, excess).fill(message, name);
}
Element fresh(const Message& message, const std::string& name) { return plain(message, name, ""); }
Element readFromNothing(const Message& message, const std::string& name) { return plain(message, name, "absent"); }

}  // namespace pelorus::expected
