#pragma once

#include <utility>
#include <vector>

#include "dictionary/engine/ByteFields.h"
#include "dictionary/engine/Form.h"

namespace quenor {

/// Writes the binary body of a struct: the fields of its body with nothing between them, numbers in network order, a
/// text in as many bytes as it can have, a list as a 32-bit count and its items. False when it has no such form.
bool writeBinary(const void* record, const Form& form, ByteWriter& out);
bool writeBinaryList(const void* list, const ListAccess& access, const Form& form, ByteWriter& out);

/// Reads it back. False when the bytes end too early; the struct is then half filled and of no use.
bool readBinary(ByteReader& in, const Form& form, void* record);
bool readBinaryList(ByteReader& in, const ListAccess& access, const Form& form, void* list);

// Reading and writing for code that knows the class. What can't be read changes neither the record nor the reader.

template <class Record>
bool writeBinary(const Record& record, ByteWriter& out) {
    return writeBinary(&record, Record::form, out);
}

template <class Record>
bool writeBinary(const std::vector<Record>& records, ByteWriter& out) {
    return writeBinaryList(&records, listAccess<Record>, Record::form, out);
}

template <class Record>
bool readBinary(ByteReader& in, Record& record) {
    ByteReader ahead = in;
    Record read = record;
    if (!readBinary(ahead, Record::form, &read)) return false;
    record = std::move(read);
    in = ahead;
    return true;
}

template <class Record>
bool readBinary(ByteReader& in, std::vector<Record>& records) {
    ByteReader ahead = in;
    std::vector<Record> read;
    if (!readBinaryList(ahead, listAccess<Record>, Record::form, &read)) return false;
    records = std::move(read);
    in = ahead;
    return true;
}

}  // namespace quenor
