#pragma once

#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "dictionary/engine/Form.h"

namespace vexcore {

/// A record, or a list of records, for code that doesn't know its class. Value is void or const void.
template <class Value>
struct BasicRecordRef {
    Value* value = nullptr;
    const quenor::Form* form = nullptr;
    const quenor::ListAccess* list = nullptr;  ///< null for a single record

    explicit operator bool() const { return form != nullptr; }
    /// The element that bears it as XML.
    const char* name() const { return list ? form->listName : form->name; }
};

using RecordRef = BasicRecordRef<void>;
using ConstRecordRef = BasicRecordRef<const void>;

template <class Record>
RecordRef refer(Record& record) {
    return {&record, &Record::form, nullptr};
}

template <class Record>
RecordRef refer(std::vector<Record>& records) {
    return {&records, &Record::form, &quenor::listAccess<Record>};
}

template <class Record>
ConstRecordRef refer(const Record& record) {
    return {&record, &Record::form, nullptr};
}

template <class Record>
ConstRecordRef refer(const std::vector<Record>& records) {
    return {&records, &Record::form, &quenor::listAccess<Record>};
}

}  // namespace vexcore
