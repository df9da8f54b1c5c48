#pragma once

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace quenor::expected {

inline std::string escaped(const std::string& value) {
    std::string text;
    for (const char c : value) {
        text += c == '&'    ? "&amp;"
                : c == '<'  ? "&lt;"
                : c == '>'  ? "&gt;"
                : c == '"'  ? "&quot;"
                : c == '\'' ? "&apos;"
                            : std::string(1, c);
    }
    return text;
}

/// One element of an expected text.
struct Element {
    std::string name;
    std::vector<std::pair<std::string, std::string>> attributes;
    std::vector<Element> children;

    Element& add(const std::string& childName) { return children.emplace_back(Element{childName, {}, {}}); }

    /// The element that a path of names leads to, made on the way.
    Element& at(const std::string& path) {
        if (path.empty()) return *this;
        const std::string first = path.substr(0, path.find('/'));
        const auto found = std::ranges::find(children, first, &Element::name);
        Element& child = found == children.end() ? add(first) : *found;
        return first == path ? child : child.at(path.substr(first.size() + 1));
    }

    /// In the form in which the kit prints: an element a line, a tab for each level.
    std::string text(std::size_t level = 0) const {
        const std::string indent(level, '\t');
        std::string text = indent + "<" + name;
        for (const auto& [key, value] : attributes) text += " " + key + "=\"" + escaped(value) + "\"";
        if (children.empty()) return text + " />\n";
        text += ">\n";
        for (const Element& child : children) text += child.text(level + 1);
        return text + indent + "</" + name + ">\n";
    }
};

}  // namespace quenor::expected
