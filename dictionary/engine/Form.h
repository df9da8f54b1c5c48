#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "base/xml/XmlElement.h"
#include "base/xml/XmlWriter.h"

namespace quenor {

struct Form;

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
    text,
    record,    ///< another struct, by value
    records,   ///< a vector of structs
    values,    ///< a vector of numbers or texts
    valueSet,  ///< a set of texts
    csv,       ///< a vector of numbers, one comma-separated attribute
};

/// Reaches into a vector of structs whose type only the produced code knows.
struct ListAccess {
    std::size_t (*size)(const void* list);
    const void* (*at)(const void* list, std::size_t index);
    void* (*append)(void* list);
    void (*reserve)(void* list, std::size_t size);
    void (*shrink)(void* list, std::size_t size);
};

template <class Record>
inline constexpr ListAccess listAccess{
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

/// One field of a struct. The words of an entry become its members.
struct Field {
    const char* name;    ///< in the XML
    std::size_t offset;  ///< from the start of the struct
    Kind kind;
    Kind item = Kind::i32;             ///< of values, valueSet and csv
    const Form* form = nullptr;        ///< of record and records
    const ListAccess* list = nullptr;  ///< of records
    std::uint16_t width = 0;           ///< of a text: its longest and a closing zero; 0 is any length
    bool cut = false;                  ///< a longer text loses its end, else it is refused
    std::int16_t absent = 0;           ///< the number when the attribute is missing
    bool required = false;
    bool inXml = true;
    const char* parent = nullptr;  ///< the attribute stands in this child element ("Region" or "Region/Edge")

    const void* in(const void* record) const { return static_cast<const char*>(record) + offset; }
    void* in(void* record) const { return static_cast<char*>(record) + offset; }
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
    bool namedItems = false;  ///< a list takes only the elements of that name, else every child
    // A struct whose XML is written by hand has these two instead of fields.
    void (*toXml)(const void* record, XmlWriter& out) = nullptr;
    bool (*fromXml)(XmlElement element, void* record) = nullptr;
};

}  // namespace quenor
