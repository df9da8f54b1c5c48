#include <algorithm>
#include <span>
#include <string>
#include <string_view>

#include "base/log/DebugPrinter.h"
#include "base/text/Numbers.h"
#include "dictionary/engine/ItemNames.h"
#include "dictionary/engine/RecordMemory.h"
#include "dictionary/engine/Value.h"
#include "dictionary/engine/XmlForm.h"

namespace quenor {
namespace {

/// Damaged data spoils the whole message. Something missing spoils its own struct and whoever requires that one.
enum class Reading { complete, incomplete, damaged };

/// What a message lacks, by name: its values may be secret.
void tellFailure(const Form& form, const Field& field) {
    const char* const parent = field.parent ? field.parent : "";
    DebugPrinter::print(3, "%sXml::parseDomainXmlNode get %s%s%s failed \n", form.className, parent,
                        field.parent ? "/" : "", field.name);
}

/// The child that a path of names leads to.
XmlElement follow(XmlElement element, std::string_view path) {
    while (element && !path.empty()) {
        const std::string_view name = path.substr(0, path.find('/'));
        path.remove_prefix(std::min(path.size(), name.size() + 1));
        element = element.child(std::string(name));
    }
    return element;
}

Reading readRecord(XmlElement element, const Form& form, void* record);

/// By which name the items of a list are known. Other sources call some of them otherwise: then no child has the usual
/// name, all share one, and what they hold is what an item holds.
template <class Test>
std::string findItemName(XmlElement element, const std::string& usual, Test isItem) {
    const XmlElement first = element.firstChild();
    if (!first || element.child(usual)) return usual;
    bool areItems = false;
    for (XmlElement child = first; child; child = child.next()) {
        if (child.name() != first.name()) return usual;
        areItems = areItems || bool(isItem(child));
    }
    return areItems ? std::string(first.name()) : usual;
}

/// Whether an element has at least one of a struct's fields.
bool hasFieldOf(XmlElement element, const Form& form) {
    return std::any_of(form.fields, form.fields + form.fieldCount, [element](const Field& field) {
        if (field.parent) return bool(follow(element, field.parent));
        return field.inXml && (field.isChild() ? bool(element.child(field.name)) : bool(element.attribute(field.name)));
    });
}

/// The element itself or the next one beside it that is an item of a list.
XmlElement itemFrom(XmlElement element, const Form& form, std::string_view name) {
    while (form.namedItems && element && element.name() != name) element = element.next();
    return element;
}

Reading readItems(XmlElement element, const ListAccess& access, const Form& form, std::string name, bool anyName,
                  void* list) {
    if (anyName) name = findItemName(element, name, [&](XmlElement item) { return hasFieldOf(item, form); });
    const XmlElement first = itemFrom(element.firstChild(), form, name);
    std::size_t count = 0;
    for (XmlElement item = first; item; item = itemFrom(item.next(), form, name)) ++count;
    if (!RecordMemory::take(count, access.itemBytes)) return Reading::damaged;
    access.reserve(list, access.size(list) + count);  // a list that grows in steps takes three times as long
    for (XmlElement item = first; item; item = itemFrom(item.next(), form, name)) {
        void* const record = access.append(list);
        if (form.inherit && access.size(list) > 1) form.inherit(record, access.at(list, access.size(list) - 2));
        const Reading reading = readRecord(item, form, record);
        if (reading != Reading::complete) {
            access.shrink(list, access.size(list) - 1);
            if (reading != Reading::incomplete || !form.skipped) return reading;
        }
    }
    return Reading::complete;
}

Reading readRecords(XmlElement element, const Field& field, void* list) {
    const ListAccess& access = *field.list;
    access.shrink(list, 0);
    const Reading reading = readItems(element, access, *field.form, itemNameOf(field), field.anyName, list);
    if (field.width == 0) return reading;
    while (access.size(list) < field.width) access.append(list);
    access.shrink(list, field.width);
    return reading;
}

Reading readValues(XmlElement element, const Form& form, const Field& field, void* list) {
    const ItemNames names(field);
    const auto holder = [&](XmlElement item) {
        return field.anyAttribute ? item.firstAttribute() : item.attribute(names.attribute);
    };
    const std::string name = field.anyName ? findItemName(element, names.element, holder) : names.element;
    clearValues(list, field);
    for (XmlElement item = element.child(name); item; item = item.next()) {
        if (item.name() != name) continue;
        const XmlAttribute attribute = holder(item);
        const std::string text = attribute ? attribute.value() : field.fillsItems ? std::to_string(field.absent) : "";
        const bool read = (attribute || field.fillsItems) && appendValue(text, field, list);
        if (!read && field.required) return Reading::incomplete;
        if (!read) tellFailure(form, field);
    }
    return Reading::complete;
}

Reading readChild(XmlElement child, const Form& form, const Field& field, void* record) {
    void* value = field.in(record);
    if (field.kind == Kind::record) return readRecord(child, *field.form, value);
    return field.kind == Kind::records ? readRecords(child, field, value) : readValues(child, form, field, value);
}

/// Attributes mostly come in the order of the fields, so the search begins where the last one was found.
class Attributes {
public:
    explicit Attributes(XmlElement element) : element_(element), next_(element.firstAttribute()) {}

    XmlAttribute find(const char* name) {
        XmlAttribute found = next_ && next_.name() == name ? next_ : element_.attribute(name);
        if (found) next_ = found.next();
        return found;
    }

private:
    XmlElement element_;
    XmlAttribute next_;
};

/// The length beside the text brings back the zeros behind it.
void readBytes(const std::string& text, XmlElement element, const Field& field, void* record) {
    const XmlAttribute length = element.attribute(std::string(field.name) + "Len");
    std::string bytes = text;
    bytes.resize(
        std::clamp<std::size_t>(length ? std::max(leadingInt(length.value()), 0) : bytes.size(), 0, field.width));
    field.bytes->set(field.in(record), bytes);
}

Reading readFields(XmlElement element, const Form& form, void* record) {
    Attributes attributes(element);
    const bool tellsAll = DebugPrinter::isOn(3);  // asked once: short messages lack most of their fields
    for (const Field& field : std::span(form.fields, form.fieldCount)) {
        if (!field.inXml) continue;
        bool found = false;
        Reading reading = Reading::complete;
        const XmlElement holder = field.parent ? follow(element, field.parent) : element;
        if (field.isChild() || field.kind == Kind::record) {
            const XmlElement child = !holder ? XmlElement() : field.isHere() ? holder : holder.child(field.name);
            found = bool(child);
            if (field.renew && (found || !field.keepsAbsent)) field.renew(field.in(record));
            if (found) reading = readChild(child, form, field, record);
        } else {
            const XmlAttribute attribute = !field.parent ? attributes.find(field.name)
                                           : holder      ? holder.attribute(field.name)
                                                         : XmlAttribute();
            found = bool(attribute);
            if (found && field.kind == Kind::bytes) {
                readBytes(attribute.value(), holder, field, record);
            } else if (found) {
                textToValue(attribute.value(), field, field.in(record));
            } else if (!field.keepsAbsent) {
                setAbsent(field, field.in(record));
            }
        }
        // A list that lost an item would pass for the whole one, and be written back.
        const bool isListCut = field.kind == Kind::records && reading != Reading::complete;
        if (reading == Reading::damaged || isListCut) return reading;
        const bool isRefused = field.required && (!found || reading != Reading::complete);
        if (isRefused || (tellsAll && !found && field.isWritten && !field.optional)) tellFailure(form, field);
        if (isRefused) return Reading::incomplete;
    }
    return Reading::complete;
}

Reading readRecord(XmlElement element, const Form& form, void* record) {
    if (form.fromXml) return form.fromXml(element, record) ? Reading::complete : Reading::damaged;
    if (form.base) {
        const Reading reading = readRecord(element, *form.base, record);
        if (reading != Reading::complete) return reading;
    }
    return readFields(element, form, record);
}

}  // namespace

bool readXml(XmlElement element, const Form& form, void* record) {
    const RecordMemory memory;
    return readRecord(element, form, record) == Reading::complete;
}

bool readXmlList(XmlElement element, const ListAccess& access, const Form& form, void* list) {
    const RecordMemory memory;
    return readItems(element, access, form, form.itemName, form.anyItemName, list) == Reading::complete;
}

}  // namespace quenor
