#include <algorithm>
#include <iterator>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "dictionary/engine/ItemNames.h"
#include "dictionary/engine/Value.h"
#include "dictionary/engine/XmlForm.h"

namespace quenor {
namespace {

void writeValues(XmlWriter& out, const Field& field, const void* record) {
    const ItemNames names(field);
    forEachValue(field.in(record), field, [&](const std::string& value) {
        out.open(names.element);
        out.attribute(names.attribute, value);
        out.close();
    });
}

void writeItems(const void* list, const ListAccess& access, const Form& form, const char* name, XmlWriter& out) {
    for (std::size_t i = 0; i < access.size(list); ++i) {
        out.open(name);
        writeXml(access.at(list, i), form, out);
        out.close();
    }
}

void writeChild(XmlWriter& out, const Field& field, const void* record) {
    if (!field.isHere()) out.open(field.name);
    if (field.kind == Kind::record) {
        writeXml(field.in(record), *field.form, out);
    } else if (field.kind == Kind::records) {
        writeItems(field.in(record), *field.list, *field.form, itemNameOf(field), out);
    } else {
        writeValues(out, field, record);
    }
    if (!field.isHere()) out.close();
}

void writeAttribute(XmlWriter& out, const Field& field, const void* record) {
    if (field.kind == Kind::record) {  // its fields stand beside those of its owner
        writeXml(field.in(record), *field.form, out);
    } else if (field.kind == Kind::text) {
        const std::string& text = *static_cast<const std::string*>(field.in(record));
        if (!text.empty() || !field.optional) out.attribute(field.name, text);
    } else if (field.kind == Kind::bytes) {  // an attribute ends at the first zero byte
        const std::string_view bytes = field.bytes->get(field.in(record));
        out.attribute(field.name, bytes.substr(0, bytes.find('\0')));
        out.attribute(std::string(field.name) + "Len", std::to_string(bytes.size()));
    } else {
        const std::string number = valueToText(field.in(record), field);
        if (number != "0" || !field.optional) out.attribute(field.name, number);
    }
}

/// The part of a field's parent path that lies below the element whose path is that long.
std::string_view below(const Field& field, std::size_t pathLength) {
    const std::string_view path = field.parent ? field.parent : "";
    return path.substr(std::min(path.size(), pathLength));
}

/// The fields whose attributes and children belong to one element: all attributes first, then the children in the
/// order in which the fields name them. path is the element's own, with a slash behind.
void writeFields(std::span<const Field> fields, const void* record, std::size_t pathLength, XmlWriter& out) {
    for (const Field& field : fields) {
        if (field.inXml && field.isWritten && !field.isChild() && below(field, pathLength).empty())
            writeAttribute(out, field, record);
    }
    std::vector<std::string_view> written;
    for (const Field& field : fields) {
        if (!field.inXml || !field.isWritten) continue;
        const std::string_view path = below(field, pathLength);
        if (path.empty()) {
            if (field.isChild()) writeChild(out, field, record);
            continue;
        }
        const std::string_view name = path.substr(0, path.find('/'));
        if (std::find(written.begin(), written.end(), name) != written.end()) continue;
        written.push_back(name);
        std::vector<Field> inside;
        std::copy_if(fields.begin(), fields.end(), std::back_inserter(inside), [&](const Field& other) {
            const std::string_view rest = below(other, pathLength);
            return rest.substr(0, rest.find('/')) == name;
        });
        out.open(name);
        writeFields(inside, record, pathLength + name.size() + 1, out);
        out.close();
    }
}

}  // namespace

void writeXml(const void* record, const Form& form, XmlWriter& out) {
    if (form.toXml) return form.toXml(record, out);
    if (!form.base) return writeFields({form.fields, form.fieldCount}, record, 0, out);
    std::vector<Field> fields(form.base->fields, form.base->fields + form.base->fieldCount);
    fields.insert(fields.end(), form.fields, form.fields + form.fieldCount);
    writeFields(fields, record, 0, out);
}

bool fitsXml(const void* record, const Form& form) {
    if (form.base && !fitsXml(record, *form.base)) return false;
    return std::ranges::all_of(std::span(form.fields, form.fieldCount), [record](const Field& field) {
        const void* value = field.in(record);
        if (!field.inXml) return true;
        if (field.kind == Kind::record) return fitsXml(value, *field.form);
        if (field.kind == Kind::records) return fitsXmlList(value, *field.list, *field.form);
        if (field.kind != Kind::bytes) return true;
        const std::string_view bytes = field.bytes->get(value);
        return bytes.find_first_not_of('\0', std::min(bytes.find('\0'), bytes.size())) == std::string::npos;
    });
}

bool fitsXmlList(const void* list, const ListAccess& access, const Form& form) {
    for (std::size_t i = 0; i < access.size(list); ++i) {
        if (!fitsXml(access.at(list, i), form)) return false;
    }
    return true;
}

void writeXmlList(const void* list, const ListAccess& access, const Form& form, XmlWriter& out) {
    writeItems(list, access, form, form.itemName, out);
}

}  // namespace quenor
