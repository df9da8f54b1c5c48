#pragma once

#include <memory>
#include <span>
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

template <class Record>
constexpr RecordType recordType() {
    return {
        &Record::form,
        &quenor::listAccess<Record>,
        []() -> std::shared_ptr<void> { return std::make_shared<Record>(); },
        []() -> std::shared_ptr<void> { return std::make_shared<std::vector<Record>>(); },
        [](const void* record) -> std::shared_ptr<void> {
            return std::make_shared<Record>(*static_cast<const Record*>(record));
        },
        [](void* to, const void* from) { *static_cast<Record*>(to) = *static_cast<const Record*>(from); },
        [](const void* a, const void* b) { return *static_cast<const Record*>(a) == *static_cast<const Record*>(b); }};
}

/// All records. Produced.
std::span<const RecordType> recordTypes();

}  // namespace vexcore
