/*
 * Reads the expected command bodies from a text file into structures that tests can compare with.
 * A line without indentation opens either a body, with its number, name and words, or a block in
 * braces that bodies can share; the indented lines after it are its content. Blocks are put in
 * only when all lines are read, so they may stand behind their use. Each content then becomes XML
 * elements or binary fields, from which Field::bytes builds the bytes.
 */
#include "tests/dictionary/older/Bodies.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <sstream>
#include <stdexcept>

#include "base/xml/XmlDocument.h"
#include "tests/TestFolder.h"

namespace vexcore::expected {
namespace {

using Lines = std::vector<std::string>;

// find_first_not_of gives npos for a blank line, which min turns into the line's length; readLines
// tells blank lines by that.
std::size_t indentOf(const std::string& line) { return std::min(line.find_first_not_of(' '), line.size()); }

Lines readLines() {
    std::ifstream file(testFolder() + "/device/older/bodies.txt");
    if (!file) throw std::runtime_error("cannot read the bodies");
    Lines lines;
    for (std::string line; std::getline(file, line);) {
        if (indentOf(line) < line.size() && line[0] != '#') lines.push_back(line);
    }
    return lines;
}

/// Puts the block that a line such as {Schedule} names into its place.
Lines expanded(const Lines& lines, const std::map<std::string, Lines>& blocks) {
    Lines result;
    for (const std::string& line : lines) {
        const std::size_t indent = indentOf(line);
        const auto block = blocks.find(line.substr(indent));
        if (block == blocks.end()) {
            result.push_back(line);
            continue;
        }
        for (const std::string& inner : expanded(block->second, blocks)) {
            // The four spaces that a block's lines must have give way to the indent of the line
            // that names it: under an indent of 8, an inner indent of 4 becomes 8 and one of 8
            // becomes 12.
            result.push_back(std::string(indent, ' ') + inner.substr(4));
        }
    }
    return result;
}

Element elementOf(quenor::XmlElement from) {
    Element element{std::string(from.name()), {}, {}};
    for (auto attribute = from.firstAttribute(); attribute; attribute = attribute.next()) {
        element.attributes.emplace_back(attribute.name(), attribute.value());
    }
    for (auto child = from.firstChild(); child; child = child.next()) element.children.push_back(elementOf(child));
    return element;
}

std::vector<Element> readElements(const Lines& lines) {
    // The root makes one document of elements that stand side by side; only its children are
    // returned.
    std::string text = "<Body>";
    for (const std::string& line : lines) text += line.substr(indentOf(line));
    quenor::XmlDocument document;
    if (!document.parse(text + "</Body>")) throw std::runtime_error("no XML: " + text);
    return elementOf(document.root()).children;
}

/// The fields from a line on that stand as far in; those of a list's item stand further in.
std::vector<Field> readFields(const Lines& lines, std::size_t& at) {
    std::vector<Field> fields;
    for (const std::size_t indent = indentOf(lines[at]); at < lines.size() && indentOf(lines[at]) >= indent;) {
        if (indentOf(lines[at]) > indent) {
            // The call moves at past the deeper lines, so the loop goes on behind them. There is a
            // field to take them, since the first line sets the indent.
            fields.back().items = readFields(lines, at);
            continue;
        }
        Field& field = fields.emplace_back();
        std::istringstream words(lines[at++]);
        // The value is the rest of the line, so it can hold spaces: text32 name "a b" gives a b
        // once the quotes are gone.
        std::getline(words >> field.kind >> field.name >> std::ws, field.value);
        std::erase(field.value, '"');
    }
    return fields;
}

std::string number(std::int64_t value, int size) {
    std::string bytes;
    // The highest byte comes first: 258 in two bytes is shifted by 8, then by 0, and gives 1 and
    // 2.
    for (int shift = 8 * size; shift > 0;) bytes += static_cast<char>(value >> (shift -= 8));
    return bytes;
}

std::string counted(const std::string& text) { return number(static_cast<std::int64_t>(text.size()), 4) + text; }

}  // namespace

std::string Field::bytes() const {
    static const std::map<std::string, int> sizes{{"i32", 4}, {"u32", 4}, {"u16", 2}, {"u8", 1}, {"flag", 1}};
    if (const auto size = sizes.find(kind); size != sizes.end()) return number(std::stoll(value), size->second);
    if (kind == "list") {
        std::string text = number(1, 4);
        for (const Field& field : items) text += field.bytes();
        return text;
    }
    std::string text = value;
    if (kind.starts_with("text") || kind.starts_with("bytes")) {
        if (kind[0] == 'b') {
            text.clear();
            for (std::size_t i = 0; i < value.size(); i += 2) {
                text += static_cast<char>(std::stoi(value.substr(i, 2), nullptr, 16));
            }
        }
        // The digits in the kind are the size: text32 fills abc up with 29 zero bytes and cuts
        // what is longer than 32. A kind without digits throws.
        text.resize(std::stoul(kind.substr(kind.find_first_of("0123456789"))));
        return text;
    }
    // string0 counts its closing zero byte too: ab has the length 3, but 2 as a string.
    return kind == "string" ? counted(text) : kind == "string0" ? counted(text + '\0') : text;
}

bool Body::has(const std::string& word) const { return std::ranges::find(words, word) != words.end(); }

std::vector<Body> bodies() {
    std::map<std::string, Lines> blocks;
    std::vector<Body> all;
    std::vector<Lines> contents;
    Lines* content = nullptr;
    const Lines lines = readLines();
    contents.reserve(lines.size());
    for (const std::string& line : lines) {
        if (line[0] == ' ') {
            content->push_back(line);
        } else if (line[0] == '{') {
            content = &blocks[line];
        } else {
            std::istringstream words(line);
            Body& body = all.emplace_back();
            words >> body.number >> body.name;
            for (std::string word; words >> word;) body.words.push_back(word);
            content = &contents.emplace_back();
        }
    }
    for (std::size_t i = 0; i < all.size(); ++i) {
        const Lines text = expanded(contents[i], blocks);
        std::size_t at = 0;
        if (text.empty()) continue;
        if (text[0][indentOf(text[0])] == '<') {
            all[i].elements = readElements(text);
        } else {
            all[i].fields = readFields(text, at);
        }
    }
    return all;
}

}  // namespace vexcore::expected
