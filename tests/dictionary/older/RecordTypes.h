#pragma once

#include <initializer_list>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "dictionary/engine/Form.h"

namespace vexcore {

/// What a test can do with a record, single or list, without knowing its class.
struct RecordType {
    const quenor::Form* form;
    const quenor::ListAccess* list;
    std::shared_ptr<void> (*make)();
    std::shared_ptr<void> (*makeList)();
    std::shared_ptr<void> (*copy)(const void* record);
    void (*assign)(void* to, const void* from);
    bool (*equal)(const void* a, const void* b);
    bool (*isBefore)(const void* a, const void* b);  ///< null for a record without an order
};

/// Owned without a kind of pointer for each record: that many of them take a compiler minutes.
inline std::shared_ptr<void> owned(void* thing, void (*destroy)(void*)) { return {thing, destroy}; }

template <class Thing, class... From>
std::shared_ptr<void> made(From&&... from) {
    return owned(new Thing(std::forward<From>(from)...), [](void* thing) { delete static_cast<Thing*>(thing); });
}

template <class Record>
constexpr auto orderOf() -> bool (*)(const void*, const void*) {
    if constexpr (requires(Record record) { record < record; }) {
        return [](const void* a, const void* b) {
            return *static_cast<const Record*>(a) < *static_cast<const Record*>(b);
        };
    }
    return nullptr;
}

template <class Record>
constexpr RecordType recordType() {
    return {
        &Record::form,
        &quenor::listAccess<Record>,
        [] { return made<Record>(); },
        [] { return made<std::vector<Record>>(); },
        [](const void* record) { return made<Record>(*static_cast<const Record*>(record)); },
        [](void* to, const void* from) { *static_cast<Record*>(to) = *static_cast<const Record*>(from); },
        [](const void* a, const void* b) { return *static_cast<const Record*>(a) == *static_cast<const Record*>(b); },
        orderOf<Record>()};
}

/// The records of one file of the dictionary. Produced, each in a source of its own: together they take a compiler
/// more than a minute.
class RecordTypes {
public:
    RecordTypes(std::initializer_list<RecordType> types) { all().insert(all().end(), types); }
    static std::vector<RecordType>& all() {
        static std::vector<RecordType> types;
        return types;
    }
};

inline std::span<const RecordType> recordTypes() { return RecordTypes::all(); }

}  // namespace vexcore
