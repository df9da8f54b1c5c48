#pragma once

#include <string>
#include <string_view>

#include "vexcore/domain/RecordRef.h"
#include "vexcore/protocol/CommandTable.h"

namespace vexcore {

/// Appends a record as the command of that row carries it. False when the record has no such form.
bool writeBody(ConstRecordRef record, const CommandRow& row, std::string& body);

/// False when the command is a text and some of the record's raw bytes would be lost in it.
bool canCarry(ConstRecordRef record, const CommandRow& row);

/// What stands behind the head of a question for a part of a device.
std::string writeQuestion(const CommandRow& row);

/// Reads into a fresh record. 0, Result::DamagedCommandBody, or for a document without it Result::WrongCommandBody, and
/// Result::WrongFormat when its fields are what it lacks.
int readBody(std::string_view body, const CommandRow& row, RecordRef record);

}  // namespace vexcore
