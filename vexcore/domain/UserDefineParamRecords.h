#pragma once

#include <vector>

#include "dictionary/engine/Form.h"
#include "vexcore/UserDefineParam.h"

namespace vexcore {

// Devices keep presets, tours and the like as user-defined parameters: one for each record, named as the record is in
// the XML, with one item for each of its attributes.

UserDefineParam paramOf(const void* record, const quenor::Form& form);
/// Sets the fields for which there is an item. False when the parameter is of another kind.
bool readParam(const UserDefineParam& param, const quenor::Form& form, void* record);

template <class Record>
UserDefineParam toUserDefineParam(const Record& record) {
    return paramOf(&record, Record::form);
}

/// The records among parameters of all kinds.
template <class Record>
std::vector<Record> recordsIn(const std::vector<UserDefineParam>& params) {
    std::vector<Record> records;
    for (const UserDefineParam& param : params) {
        Record record;
        if (readParam(param, Record::form, &record)) records.push_back(record);
    }
    return records;
}

/// Whether a filter lets a parameter pass: one of its type, or any when the filter has none, with all the filter's
/// items. No filter at all lets every one pass.
bool matchUserDefineParam(const UserDefineParam& param, const std::vector<UserDefineParam>& filters);
void removeMatchingUserDefineParams(std::vector<UserDefineParam>& params, const std::vector<UserDefineParam>& filters);

}  // namespace vexcore
