#include "dictionary/engine/BinaryForm.h"

#include <algorithm>
#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>
#include <span>
#include <string>

#include "base/text/Encoding.h"
#include "dictionary/engine/RecordMemory.h"
#include "dictionary/engine/Value.h"

namespace quenor {
namespace {

/// 2.3 travels as 230, though a hundred times the nearest float is a little less; 2.345 loses what lies behind.
template <std::floating_point Number>
std::int32_t multiplied(Number value, int times) {
    const double exact = static_cast<double>(value) * times;
    const double near = std::round(exact);
    const double whole = static_cast<Number>(near / times) == value ? near : std::trunc(exact);
    constexpr double most = std::numeric_limits<std::int32_t>::max();
    return std::isnan(whole) ? 0 : static_cast<std::int32_t>(std::clamp(whole, -most - 1, most));
}

/// A text of a list can be too long for its place. Cut, it would be another one.
bool writeText(const std::string& text, const Field& field, ByteWriter& out) {
    if (field.counted) {
        out.writeCounted(text);
        return true;
    }
    out.writeText(text, field.width - 1u);
    return text.size() < field.width;
}

bool readText(ByteReader& in, const Field& field, std::string& text) {
    if (!field.counted) return in.readText(field.width - 1u, text);
    std::string read;
    if (!in.readCounted(read)) return false;
    read.resize(std::min(read.find('\0'), read.size()));
    const bool isTooLong = field.width > 0 && read.size() >= field.width;
    if (isTooLong && !field.cut) return false;
    text = isTooLong ? cutText(read, field.width - 1u) : std::move(read);
    return true;
}

template <class Value>
bool writeValue(const Value& value, const Field& field, ByteWriter& out) {
    if constexpr (std::integral<Value>) {
        out.write(value);
    } else if constexpr (std::floating_point<Value>) {
        out.write(multiplied(value, field.times));
    } else {
        return writeText(value, field, out);
    }
    return true;
}

template <class Value>
bool readValue(ByteReader& in, const Field& field, Value& value) {
    if constexpr (std::integral<Value>) {
        return in.read(value);
    } else if constexpr (std::floating_point<Value>) {
        std::int32_t number = 0;
        if (!in.read(number)) return false;
        value = static_cast<Value>(static_cast<double>(number) / field.times);
        return true;
    } else {
        return readText(in, field, value);
    }
}

/// A 32-bit count and the items.
bool writeValues(const void* list, const Field& field, ByteWriter& out) {
    bool fits = true;
    withType(field.item, [&]<class Value>(Value) {
        const auto& values = *static_cast<const std::vector<Value>*>(list);
        out.write(static_cast<std::uint32_t>(values.size()));
        for (const Value& value : values) fits = writeValue(value, field, out) && fits;
    });
    return fits;
}

bool readValues(ByteReader& in, const Field& field, void* list) {
    std::uint32_t count = 0;
    if (!in.read(count) || count > in.left()) return false;  // no item is without a byte
    bool read = true;
    withType(field.item, [&]<class Value>(Value) {
        auto& values = *static_cast<std::vector<Value>*>(list);
        values.clear();
        for (; read && count > 0; --count) {
            Value value{};
            read = readValue(in, field, value);
            if (read) values.push_back(std::move(value));
        }
    });
    return read;
}

/// The length and as many bytes as the field can have.
void writeBytes(std::string_view bytes, const Field& field, ByteWriter& out) {
    out.write(static_cast<std::int32_t>(bytes.size())).writeText(bytes, field.width);
}

bool readBytes(ByteReader& in, const Field& field, void* value) {
    std::int32_t length = 0;
    std::string bytes;
    if (!in.read(length) || length < 0 || length > field.width || !in.readBytes(field.width, bytes)) return false;
    field.bytes->set(value, std::string_view(bytes).substr(0, static_cast<std::size_t>(length)));
    return true;
}

bool writeField(const void* value, const Field& field, ByteWriter& out) {
    switch (field.kind) {
        case Kind::record:
            return writeBinary(value, *field.form, out);
        case Kind::records:
            return writeBinaryList(value, *field.list, *field.form, out);
        case Kind::values:
            return writeValues(value, field, out);
        case Kind::bytes:
            writeBytes(field.bytes->get(value), field, out);
            return true;
        default: {
            bool fits = false;
            withType(field.kind,
                     [&]<class Value>(Value) { fits = writeValue(*static_cast<const Value*>(value), field, out); });
            return fits;
        }
    }
}

bool readField(ByteReader& in, const Field& field, void* value) {
    if (field.kind == Kind::i32) return in.read(*static_cast<std::int32_t*>(value));  // most are: the shortest way
    if (field.kind == Kind::text) return readText(in, field, *static_cast<std::string*>(value));
    switch (field.kind) {
        case Kind::record:
            return readBinary(in, *field.form, value);
        case Kind::records:
            return readBinaryList(in, *field.list, *field.form, value);
        case Kind::values:
            return readValues(in, field, value);
        case Kind::bytes:
            return readBytes(in, field, value);
        default: {
            bool read = false;
            withType(field.kind, [&]<class Value>(Value) { read = readValue(in, field, *static_cast<Value*>(value)); });
            return read;
        }
    }
}

}  // namespace

bool writeBinary(const void* record, const Form& form, ByteWriter& out) {
    if (form.writeBody) return form.writeBody(record, out);
    const std::span body(form.body, form.bodyCount);
    return form.body &&
           std::ranges::all_of(body, [&](const Field& field) { return writeField(field.in(record), field, out); });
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
    const RecordMemory memory;
    if (form.readBody) return form.readBody(in, record);
    for (const Field& field : std::span(form.body, form.bodyCount)) {
        if (!readField(in, field, field.in(record))) return false;
    }
    return form.body != nullptr;
}

bool readBinaryList(ByteReader& in, const ListAccess& access, const Form& form, void* list) {
    std::uint32_t count = 0;
    const RecordMemory memory;
    if (!in.read(count) || count > in.left()) return false;  // no item is without a byte
    if (!RecordMemory::take(count, access.itemBytes)) return false;
    access.shrink(list, 0);
    access.reserve(list, count);
    for (; count > 0; --count) {
        if (!readBinary(in, form, access.append(list))) return false;
    }
    return true;
}

}  // namespace quenor
