#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "base/xml/XmlElement.h"
#include "base/xml/XmlWriter.h"
#include "dictionary/engine/FixedBytes.h"

namespace quenor {

struct Form;
class ByteReader;
class ByteWriter;

/// How a field is held in memory; the travelling forms follow from it.
enum class Kind : std::uint8_t {
    boolean,
    i8,
    u8,
    i16,
    u16,
    i32,
    u32,
    i64,
    u64,
    f32,
    f64,
    time,  ///< seconds in a u32; in XML 14 digits from the year to the second
    text,
    bytes,     ///< raw bytes, at most width: an attribute and its length in XML
    record,    ///< another struct, by value
    records,   ///< a vector of structs
    values,    ///< a vector of numbers or texts
    valueSet,  ///< a set of texts
    csv,       ///< a vector of numbers, one comma-separated attribute
};

/// Reaches into a vector of structs whose type only the produced code knows.
struct ListAccess {
    std::size_t itemBytes;
    std::size_t (*size)(const void* list);
    const void* (*at)(const void* list, std::size_t index);
    void* (*append)(void* list);
    void (*reserve)(void* list, std::size_t size);
    void (*shrink)(void* list, std::size_t size);
};

template <class Record>
inline constexpr ListAccess listAccess{
    sizeof(Record),
    [](const void* list) { return static_cast<const std::vector<Record>*>(list)->size(); },
    [](const void* list, std::size_t index) -> const void* {
        return &(*static_cast<const std::vector<Record>*>(list))[index];
    },
    [](void* list) -> void* { return &static_cast<std::vector<Record>*>(list)->emplace_back(); },
    [](void* list, std::size_t size) { static_cast<std::vector<Record>*>(list)->reserve(size); },
    [](void* list, std::size_t size) {
        auto& records = *static_cast<std::vector<Record>*>(list);
        records.erase(records.begin() + static_cast<std::ptrdiff_t>(size), records.end());
    },
};

/// Puts a fresh struct in the place of an old one.
template <class Record>
void renew(void* record) {
    *static_cast<Record*>(record) = Record();
}

template <class Record>
void inherit(void* record, const void* before) {
    *static_cast<Record*>(record) = *static_cast<const Record*>(before);
}

/// One field of a struct. The words of an entry become its members.
struct Field {
    const char* name;    ///< in the XML
    std::size_t offset;  ///< from the start of the struct
    Kind kind;
    Kind item = Kind::i32;                ///< of values, valueSet and csv
    const Form* form = nullptr;           ///< of record and records
    const ListAccess* list = nullptr;     ///< of records
    const BytesAccess* bytes = nullptr;   ///< of bytes
    const char* itemName = nullptr;       ///< of a list's elements, where it isn't the usual one
    const char* itemAttribute = nullptr;  ///< of values: the attribute that holds one, where it isn't the item's name
    bool anyName = false;                 ///< of a list: its items may have another name, when they share it
    bool anyAttribute = false;            ///< of values: an item's first attribute holds it, whatever its name
    void (*renew)(void*) = nullptr;       ///< of a record that may be inherited
    /// Of a text: its longest and a closing zero; 0 is any length. Of bytes: the most. Of records: how many there are.
    std::uint16_t width = 0;
    bool cut = false;          ///< a longer text loses its end when it is read, else it is refused
    bool fillsItems = false;   ///< of values: an item without an attribute holds `absent`
    std::int16_t absent = 0;   ///< the number when the attribute is missing
    bool keepsAbsent = false;  ///< a missing attribute leaves the start value
    bool required = false;
    bool inXml = true;
    bool isWritten = true;         ///< else it is only read
    std::int16_t times = 0;        ///< a fraction travels in a binary body as so many times its value
    bool counted = false;          ///< a text travels in a binary body behind its length
    const char* parent = nullptr;  ///< the attribute stands in this child element ("Region" or "Region/Edge")
    bool optional = false;         ///< an empty text, or a 0, has no attribute

    const void* in(const void* record) const { return static_cast<const char*>(record) + offset; }
    void* in(void* record) const { return static_cast<char*>(record) + offset; }
    /// Its items or fields stand in the struct's own element.
    bool isHere() const { return name[0] == '.'; }
    /// The field is a child element, else an attribute.
    bool isChild() const {
        if (kind == Kind::record) return !isHere();
        return kind == Kind::records || kind == Kind::values || kind == Kind::valueSet;
    }
};

/// What the engine knows of a struct. Produced from its entry, one constant for each struct.
struct Form {
    const char* className;
    const char* name;      ///< on the wire
    const char* listName;  ///< by which a list is known when it is read
    const char* itemName;  ///< of the elements in a list
    std::int32_t number;
    const Form* base;  ///< its fields come first, on the same element
    const Field* fields;
    std::size_t fieldCount;
    bool namedItems = false;   ///< a list takes only the elements of that name, else every child
    bool anyItemName = false;  ///< but all may have another one, when they share it
    void (*inherit)(void* record, const void* before) = nullptr;  ///< what an item lacks is as in the one before it
    bool skipped = false;         ///< a list goes on without an item that lacks what is required
    bool anyRoot = false;         ///< as a whole document it may have any name
    const Field* body = nullptr;  ///< what its binary body holds; without it there is no such form
    std::size_t bodyCount = 0;
    // What is written by hand stands in place of the tables.
    void (*toXml)(const void* record, XmlWriter& out) = nullptr;
    bool (*fromXml)(XmlElement element, void* record) = nullptr;
    bool (*writeBody)(const void* record, ByteWriter& out) = nullptr;
    bool (*readBody)(ByteReader& in, void* record) = nullptr;
};

}  // namespace quenor
