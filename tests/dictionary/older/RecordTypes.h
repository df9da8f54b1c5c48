#pragma once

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
};

/// Owned without a kind of pointer for each record: that many of them take a compiler minutes.
inline std::shared_ptr<void> owned(void* thing, void (*destroy)(void*)) { return {thing, destroy}; }

template <class Thing, class... From>
std::shared_ptr<void> made(From&&... from) {
    return owned(new Thing(std::forward<From>(from)...), [](void* thing) { delete static_cast<Thing*>(thing); });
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
        [](const void* a, const void* b) { return *static_cast<const Record*>(a) == *static_cast<const Record*>(b); }};
}

/// All records. Produced.
std::span<const RecordType> recordTypes();

}  // namespace vexcore
