/*
 * Puts the registered types of records through the same checks: XML and binary bodies are read
 * back, copies and order have to agree with the comparison, and neither the memory limit nor the
 * locale may be ignored. The tests know a record only as a void pointer, with the form and the
 * functions of its RecordType. Filler walks that form to give the fields their values, and filled
 * makes a record with them, the same on each call for one type, which several tests build on.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <clocale>
#include <cstdlib>

#include "base/Settings.h"
#include "dictionary/engine/BinaryForm.h"
#include "dictionary/engine/Value.h"
#include "tests/TempFolder.h"
#include "tests/dictionary/older/RecordTypes.h"
#include "vexcore/RS485Device.h"
#include "vexcore/domain/RecordXml.h"

// One walk over all records of the older generation, whoever uses them.

namespace vexcore {
namespace {

/// Fills the fields that travel with values that differ from one another and from the start values.
class Filler {
public:
    void fill(const quenor::Form& form, void* record) {
        if (form.base) fill(*form.base, record);
        for (const quenor::Field& field : std::span(form.fields, form.fieldCount)) {
            // A field that doesn't travel keeps its start value, so that the record read back can
            // still be equal.
            if (field.inXml && field.isWritten) fill(field, field.in(record));
        }
    }

private:
    void fill(const quenor::Field& field, void* value) {
        using quenor::Kind;
        if (field.kind == Kind::record) {
            fill(*field.form, value);
        } else if (field.kind == Kind::records) {
            field.list->shrink(value, 0);
            for (int i = 0; i < 2; ++i) fill(*field.form, field.list->append(value));
        } else if (field.kind == Kind::values || field.kind == Kind::valueSet) {
            clearValues(value, field);
            for (int i = 0; i < 2; ++i) appendValue(next(field.item, field.width), field, value);
        } else if (field.kind == Kind::boolean) {
            *static_cast<bool*>(value) = !*static_cast<bool*>(value);
        } else if (field.kind == Kind::bytes) {
            field.bytes->set(value, "\1\2");
        } else {
            textToValue(next(field.kind == Kind::csv ? field.item : field.kind, field.width), field, value);
        }
    }

    std::string next(quenor::Kind kind, std::size_t width) {
        using quenor::Kind;
        // Counts 101, 102 up to 199, then 100, and repeats after a hundred values. An i8 ends at
        // 127, hence its own 7 below.
        const std::string number = std::to_string(100 + ++count_ % 100);  // fits into every kind
        if (kind == Kind::time) return "20240517134" + number;
        // A half is exact in binary, so even an f32 can give the same text back.
        if (kind == Kind::f32 || kind == Kind::f64) return number + ".5";
        if (kind != Kind::text) return kind == Kind::i8 ? "7" : number;
        // Characters that XML escapes, and one that takes two bytes in UTF-8.
        const std::string text = number + "<\u00fc&'\"";
        // A text has to be shorter than its width. The full one has 9 bytes, so a width of 9 or
        // less gets just the number, which a width of 3 cuts to two digits. That way no character
        // is split.
        return width == 0 || text.size() < width ? text : number.substr(0, width - 1);
    }

    int count_ = 0;
};

// A new Filler starts counting anew, so two calls give equal records of a type.
std::shared_ptr<void> filled(const RecordType& type) {
    std::shared_ptr<void> record = type.make();
    Filler().fill(*type.form, record.get());
    return record;
}

std::string xml(const RecordType& type, const std::shared_ptr<void>& record) {
    return recordToXml({record.get(), type.form, nullptr});
}

/// Whether it, or what it holds, can leave out a field or make it up from others.
bool isByHand(const quenor::Form& form) {
    return form.fromXml || std::ranges::any_of(std::span(form.fields, form.fieldCount), [](const quenor::Field& field) {
               return field.form && isByHand(*field.form);
           });
}

TEST(OlderRecords, AreTheSameAfterTheyTravelled) {
    for (const RecordType& type : recordTypes()) {
        const std::shared_ptr<void> record = filled(type), read = type.make();
        const std::string text = xml(type, record);
        EXPECT_TRUE(recordFromXml(text, {read.get(), type.form, nullptr})) << text;
        EXPECT_EQ(xml(type, read), text);
        // Forms that drop or make up fields need only give the same text; all others must also
        // compare equal.
        EXPECT_TRUE(isByHand(*type.form) || type.equal(read.get(), record.get())) << text;
    }
}

TEST(OlderRecords, AreCopiedWhole) {
    for (const RecordType& type : recordTypes()) {
        const std::shared_ptr<void> record = filled(type), fresh = type.make();
        const std::string text = xml(type, record);
        // The copy is taken before its source is overwritten: if the two shared anything, the
        // copy's text could change as well.
        const std::shared_ptr<void> copy = type.copy(record.get());
        type.assign(record.get(), fresh.get());
        EXPECT_EQ(xml(type, copy), text);
        EXPECT_EQ(xml(type, record), xml(type, fresh)) << type.form->className;
        EXPECT_TRUE(type.equal(record.get(), fresh.get())) << type.form->className;
        EXPECT_EQ(type.equal(copy.get(), fresh.get()), text == xml(type, fresh)) << text;
    }
}

TEST(OlderRecords, HaveAnOrderThatAgreesWithTheirComparison) {
    int ordered = 0;
    for (const RecordType& type : recordTypes()) {
        if (!type.isBefore) continue;
        ++ordered;
        const std::shared_ptr<void> fresh = type.make(), record = filled(type), same = filled(type);
        EXPECT_FALSE(type.isBefore(record.get(), same.get())) << type.form->className;
        const bool isBefore = type.isBefore(record.get(), fresh.get()),
                   isBehind = type.isBefore(fresh.get(), record.get());
        // Of two different records exactly one comes first; of equal ones, neither.
        EXPECT_EQ(isBefore != isBehind, !type.equal(record.get(), fresh.get())) << type.form->className;
    }
    // Types without an order are skipped, so this keeps the test from passing with next to nothing
    // compared.
    EXPECT_GT(ordered, 30);
}

TEST(OlderRecords, KeepTheirStartValuesWhenNothingCame) {
    for (const RecordType& type : recordTypes()) {
        const std::shared_ptr<void> read = type.make();
        const std::span fields(type.form->fields, type.form->fieldCount);
        if (std::ranges::any_of(fields, [](const quenor::Field& field) { return field.absent != 0; })) continue;
        if (!recordFromXml("<" + std::string(type.form->name) + "/>", {read.get(), type.form, nullptr})) continue;
        EXPECT_EQ(xml(type, read), xml(type, type.make()));
    }
}

TEST(OlderRecords, HaveBodiesThatAreReadBack) {
    for (const RecordType& type : recordTypes()) {
        if (!type.form->body && !type.form->writeBody) continue;
        quenor::ByteWriter out, again;
        EXPECT_TRUE(writeBinary(filled(type).get(), *type.form, out)) << type.form->className;
        quenor::ByteReader in(out.bytes());
        const std::shared_ptr<void> read = type.make();
        EXPECT_TRUE(readBinary(in, *type.form, read.get()) && in.left() == 0) << type.form->className;
        EXPECT_TRUE(writeBinary(read.get(), *type.form, again));
        // Bytes are compared, not records, since Filler also sets fields that a body may lack.
        EXPECT_EQ(again.bytes(), out.bytes()) << type.form->className;
        // Each shorter piece has to be refused; ASSERT stops at the first that isn't, instead of
        // failing for one length after another.
        for (std::size_t length = 0; length < out.bytes().size(); ++length) {
            quenor::ByteReader cut(std::string_view(out.bytes()).substr(0, length));
            ASSERT_FALSE(readBinary(cut, *type.form, type.make().get()))
                << type.form->className << " cut at " << length;
        }
    }
}

TEST(OlderRecords, TakeNoMoreMemoryThanTheSettingsAllow) {
    // Tells whether the list could be read from XML, and checks that its binary form is taken or
    // refused alike.
    const auto fits = [](std::size_t count) {
        const std::vector<RS485Device> sent(count);
        const std::string text = createXmlString(sent);
        quenor::ByteWriter bytes;
        EXPECT_TRUE(writeBinary(sent, bytes));
        quenor::ByteReader in(bytes.bytes());
        std::vector<RS485Device> read;
        const bool fitsText = parseXmlString(text, read);
        EXPECT_EQ(readBinary(in, read), fitsText);
        return fitsText;
    };
    quenor::Settings& settings = quenor::Settings::instance();
    settings.recordBytes = 10 * sizeof(RS485Device);
    EXPECT_TRUE(fits(10));
    EXPECT_FALSE(fits(11));
    EXPECT_TRUE(fits(10));  // each message has as much
    // The settings are shared by the whole process, so the limit must not stay for other tests.
    // The checks above are EXPECTs, which don't end the test before this line.
    settings = quenor::Settings();
}

TEST(OlderRecords, TravelTheSameInEveryLocale) {
    std::vector<std::string> texts;
    // Written before the locale changes; the loop below finds the type of each text by its index.
    for (const RecordType& type : recordTypes()) texts.push_back(xml(type, filled(type)));
    // Few machines have a locale that writes 2,5, so it is made here.
    const TempFolder folder;
    ASSERT_EQ(std::system(("localedef -i de_DE -f UTF-8 " + folder / "de_DE.UTF-8").c_str()), 0);
    setenv("LOCPATH", (folder / "").c_str(), 1);
    // Without this locale the loop would prove nothing, so the test ends here.
    ASSERT_TRUE(std::setlocale(LC_ALL, "de_DE.UTF-8"));
    for (std::size_t i = 0; i < texts.size(); ++i) {
        const RecordType& type = recordTypes()[i];
        const std::shared_ptr<void> read = type.make();
        EXPECT_EQ(xml(type, filled(type)), texts[i]);
        EXPECT_TRUE(recordFromXml(texts[i], {read.get(), type.form, nullptr}));
        EXPECT_EQ(xml(type, read), texts[i]);
    }
    std::setlocale(LC_ALL, "C");
}

}  // namespace
}  // namespace vexcore
