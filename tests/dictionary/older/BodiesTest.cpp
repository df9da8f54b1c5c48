#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "dictionary/engine/BinaryForm.h"
#include "tests/dictionary/older/Bodies.h"
#include "tests/dictionary/older/RecordTypes.h"
#include "vexcore/domain/AlarmEventXml.h"
#include "vexcore/domain/RecordXml.h"

// The bodies of tests/device/older/bodies.txt, which another hand wrote down from the protocol, each read into the
// record that bears its name and written back.

namespace vexcore {
namespace {

using namespace expected;

/// Bodies of a few plain values, which their commands write and read without a record, and some that have no entry.
const std::set<std::string> plain = {
    "FileData",          "RS485Write",
    "AddressRequest",    "AddressResponse",
    "CheckFileValidity", "CommandOutput",
    "CommandText",       "DeleteRecordFile",
    "DeviceId",          "DeviceName",
    "ManualAlarm",       "ReadTextFile",
    "Response",          "TextFile",
    "WriteTextFile",     "AlarmHandshake",
    "DeviceRegister",    "DeviceRegisterResponse",
    "DeviceSummary",     "DeviceWorkStateReport",
    "FileLong",          "FileTime",
    "FileTriple",        "FileValue",
};

/// A record, or a list of them, and the text or the bytes that it has to have.
struct Case {
    const Body* body;
    const RecordType* type = nullptr;
    bool isList = false;
    Element element;
    std::string bytes;

    std::shared_ptr<void> make() const { return isList ? type->makeList() : type->make(); }
};

/// What comes of a text, written again; nothing when it can't be read.
std::string rewritten(const Case& test, const std::string& text) {
    const std::shared_ptr<void> record = test.make();
    const quenor::ListAccess* list = test.isList ? test.type->list : nullptr;
    if (!recordFromXml(text, {record.get(), test.type->form, list})) return {};
    return recordToXml({record.get(), test.type->form, list});
}

/// Some records have one name on the wire. The one that is meant gives the text back.
void findTypeOfElement(Case& test) {
    const std::string text = test.element.text();
    for (const RecordType& type : recordTypes()) {
        Case found = test;
        found.type = &type;
        found.isList = test.element.name == type.form->listName;
        if (!found.isList && test.element.name != type.form->name) continue;
        if (!test.type || rewritten(found, text) == text) test = found;
    }
}

void findTypeOfBytes(Case& test) {
    for (const RecordType& type : recordTypes()) {
        const bool isList = test.body->name == std::string(type.form->className) + "List";
        if (!isList && test.body->name != type.form->className) continue;
        test.type = &type;
        test.isList = isList;
    }
}

std::vector<Case> cases(bool inXml) {
    static const std::vector<Body> all = bodies();
    std::vector<Case> cases;
    for (const Body& body : all) {
        if (body.has("loose") || body.has("rootless") || (inXml ? body.elements.empty() : body.fields.empty()))
            continue;
        Case test{&body, nullptr, false, {}, {}};
        if (inXml) {
            test.element = body.has("document") ? body.elements[0].children.back() : body.elements[0];
            std::erase_if(test.element.attributes, [](const auto& attribute) { return attribute.first == "Behind"; });
            findTypeOfElement(test);
        } else {
            findTypeOfBytes(test);
            for (const Field& field : body.fields) test.bytes += field.bytes();
            if (test.isList) test.bytes = body.fields[0].bytes();
        }
        EXPECT_TRUE(test.type || plain.contains(body.name))
            << "no entry describes " << body.name << " of command " << body.number;
        if (test.type) cases.push_back(test);
    }
    return cases;
}

TEST(OlderBodies, AreReadAndWrittenBackAsXml) {
    for (const Case& test : cases(true)) {
        const std::string text = test.element.text();
        EXPECT_EQ(rewritten(test, text), text) << test.body->number << " " << test.body->name;
    }
}

template <class Event>
void expectSideBySide(const std::string& name) {
    const std::vector<Body> all = bodies();
    const auto body = std::ranges::find(all, name, &Body::name);
    ASSERT_NE(body, all.end());
    const std::string text = body->elements.at(0).text();
    std::vector<Event> events;
    EXPECT_TRUE(alarmEventsFromXml(text, events));
    EXPECT_EQ(alarmEventsToXml(events), text);
}

TEST(OlderBodies, CanStandSideBySide) {
    expectSideBySide<MotionDetectionEventV2>("MotionDetectionEventV2List");
    expectSideBySide<PIRAlarmEvent>("PIRAlarmEventList");
}

TEST(OlderBodies, AreRefusedWhenTheirXmlIsCut) {
    for (const Case& test : cases(true)) {
        const std::string text = test.element.text();
        std::size_t length = 0;
        while (length + 1 < text.size() && rewritten(test, text.substr(0, length)).empty()) ++length;
        EXPECT_EQ(length + 1, text.size()) << test.body->name << " is read from " << text.substr(0, length);
    }
}

/// Whether an attribute means nothing without another one, or is all that its element has to say.
bool belongsToAnother(const Element& element, const std::string& name) {
    const auto has = [&element](const std::string& other) {
        return std::ranges::any_of(element.attributes, [&](const auto& each) { return each.first == other; });
    };
    return element.attributes.size() == 1 || has(name + "Len") || has(name + "Length") || name.ends_with("Len") ||
           name.ends_with("Length");
}

/// Takes one attribute after the other out of an element and all below it. Nothing else may change by that.
void expectIndependence(const Case& test, Element& root, Element& element) {
    for (std::size_t i = 0; i < element.attributes.size(); ++i) {
        const auto attribute = element.attributes[i];
        if (belongsToAnother(element, attribute.first)) continue;
        element.attributes[i].second = "?";
        const std::string text = root.text(), mark = " " + attribute.first + "=\"?\"";
        const std::string before = text.substr(0, text.find(mark)), behind = text.substr(before.size() + mark.size());
        element.attributes[i] = attribute;
        std::string written = rewritten(test, before + behind);
        // Without what is required, nothing is written, or the list lacks that item.
        if (written.empty() || (test.type->form->skipped && written.find(attribute.first) == written.npos)) continue;
        EXPECT_TRUE(written.starts_with(before) && written.ends_with(behind))
            << test.body->name << " without" << mark << " becomes " << written;
    }
    for (Element& child : element.children) expectIndependence(test, root, child);
}

TEST(OlderBodies, KeepTheRestWhenAnAttributeIsMissing) {
    for (Case& test : cases(true)) {
        if (!test.body->has("read"))
            expectIndependence(test, test.element, test.element);  // the next set writes it back
    }
}

/// The names of all numbers and texts in a binary body, one after the other.
void addNames(const quenor::Form& form, std::string& names) {
    for (const quenor::Field& field : std::span(form.body, form.bodyCount)) {
        const std::string name = field.name;
        if (field.form) {
            addNames(*field.form, names);
        } else {
            names += (field.kind == quenor::Kind::values ? name.substr(0, name.rfind("List")) : name) + " ";
        }
    }
}

void addNames(const std::vector<Field>& fields, std::string& names) {
    for (std::size_t i = 0; i < fields.size(); ++i) {
        if (i + 1 < fields.size() && fields[i].name == fields[i + 1].name + "Len") continue;  // one field of a record
        if (fields[i].items.empty()) names += fields[i].name + " ";
        addNames(fields[i].items, names);
    }
}

TEST(OlderBodies, HaveTheirFieldsInOrder) {
    for (const Case& test : cases(false)) {
        if (test.type->form->readBody || test.body->name == "DeviceTime") continue;  // here, its halves are one number
        std::string names, expected;
        addNames(*test.type->form, names);
        addNames(test.isList ? test.body->fields[0].items : test.body->fields, expected);
        EXPECT_EQ(names, expected) << test.body->number << " " << test.body->name;
    }
}

TEST(OlderBodies, AreReadAndWrittenBackInBytes) {
    for (const Case& test : cases(false)) {
        const auto read = [&test](const std::string& bytes, void* record) {
            quenor::ByteReader in(bytes);
            const quenor::Form& form = *test.type->form;
            return (test.isList ? readBinaryList(in, *test.type->list, form, record) : readBinary(in, form, record)) &&
                   in.left() == 0;
        };
        const std::shared_ptr<void> record = test.make();
        EXPECT_TRUE(read(test.bytes, record.get())) << test.body->number << " " << test.body->name;
        quenor::ByteWriter out;
        EXPECT_TRUE(test.isList ? writeBinaryList(record.get(), *test.type->list, *test.type->form, out)
                                : writeBinary(record.get(), *test.type->form, out));
        EXPECT_EQ(out.bytes(), test.bytes) << test.body->number << " " << test.body->name;
        for (std::size_t length = 0; length < test.bytes.size(); ++length) {
            ASSERT_FALSE(read(test.bytes.substr(0, length), test.make().get()))
                << test.body->name << " cut at " << length;
        }
    }
}

}  // namespace
}  // namespace vexcore
