#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "tests/dictionary/Element.h"

namespace pelorus::expected {

using quenor::expected::Element;

/// One line of messages.txt below a message.
struct Field {
    std::string kind;
    std::string path;  ///< of the child element that carries the attribute, mostly empty
    std::string name;
    std::vector<std::string> names;            ///< what follows: class, item, type
    std::map<std::string, std::string> words;  ///< "required", "max" with its value ...; "" is the value when fresh

    bool has(const std::string& word) const { return words.count(word) != 0; }
    std::string word(const std::string& word, const std::string& otherwise) const;
    bool isAttribute() const;
};

/// One message of messages.txt.
struct Message {
    int number = 0;
    std::string className;
    std::string name;      ///< on the wire
    std::string listName;  ///< by which a list is known when it is read
    std::string itemName;
    bool byNumber = false;
    bool nested = false;
    std::vector<Field> fields;
};

const std::vector<Message>& messages();
const Message& message(const std::string& className);

/// A message with every field filled: numbers and texts differ from one another, flags do in some of the rounds 0 to 7.
/// With excess, the numbers of narrow fields have further bits, which such a field doesn't keep.
Element filled(const Message& message, const std::string& name, int round = 0, bool excess = false);

/// A message as it is made.
Element fresh(const Message& message, const std::string& name);

/// What comes of reading an element without attributes and children.
Element readFromNothing(const Message& message, const std::string& name);

}  // namespace pelorus::expected
