#include "dictionary/engine/BinaryForm.h"

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <span>
#include <string>

#include "dictionary/engine/Value.h"

namespace quenor {
namespace {

bool isWholeNumber(Kind kind) { return kind <= Kind::u64; }

bool writeField(const void* value, const Field& field, ByteWriter& out) {
    if (field.kind == Kind::record) return writeBinary(value, *field.form, out);
    if (field.kind == Kind::records) return writeBinaryList(value, *field.list, *field.form, out);
    if (field.kind == Kind::text && field.width > 0) {
        out.writeText(*static_cast<const std::string*>(value), field.width - 1u);
        return true;
    }
    if (!isWholeNumber(field.kind)) return false;
    withType(field.kind, [&]<class Value>(Value) {
        if constexpr (std::integral<Value>) out.write(*static_cast<const Value*>(value));
    });
    return true;
}

bool readField(ByteReader& in, const Field& field, void* value) {
    if (field.kind == Kind::record) return readBinary(in, *field.form, value);
    if (field.kind == Kind::records) return readBinaryList(in, *field.list, *field.form, value);
    if (field.kind == Kind::text && field.width > 0) {
        return in.readText(field.width - 1u, *static_cast<std::string*>(value));
    }
    bool read = false;
    if (!isWholeNumber(field.kind)) return read;
    withType(field.kind, [&]<class Value>(Value) {
        if constexpr (std::integral<Value>) read = in.read(*static_cast<Value*>(value));
    });
    return read;
}

}  // namespace

bool writeBinary(const void* record, const Form& form, ByteWriter& out) {
    if (form.base && !writeBinary(record, *form.base, out)) return false;
    const std::span fields(form.fields, form.fieldCount);
    return std::ranges::all_of(fields, [&](const Field& field) { return writeField(field.in(record), field, out); });
}

bool writeBinaryList(const void* list, const ListAccess& access, const Form& form, ByteWriter& out) {
    const std::size_t count = access.size(list);
    out.write(static_cast<std::uint32_t>(count));
    for (std::size_t i = 0; i < count; ++i) {
        if (!writeBinary(access.at(list, i), form, out)) return false;
    }
    return true;
}

bool readBinary(ByteReader& in, const Form& form, void* record) {
    if (form.base && !readBinary(in, *form.base, record)) return false;
    const std::span fields(form.fields, form.fieldCount);
    return std::ranges::all_of(fields, [&](const Field& field) { return readField(in, field, field.in(record)); });
}

bool readBinaryList(ByteReader& in, const ListAccess& access, const Form& form, void* list) {
    std::uint32_t count = 0;
    if (!in.read(count) || count > in.left()) return false;  // no item is without a byte
    access.shrink(list, 0);
    for (; count > 0; --count) {  // an item has memory once its turn comes, so a false count costs none
        if (!readBinary(in, form, access.append(list))) return false;
    }
    return true;
}

}  // namespace quenor
