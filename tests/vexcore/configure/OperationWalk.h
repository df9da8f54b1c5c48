/*
 * Runs rows that each describe one operation: the call, the requests it should cause and what it
 * should fill. OperationWalk lets the simulated device first refuse and then answer, makes the
 * call each time and compares the result. In the call, example, record and out take the place of
 * arguments; their conversion operators learn the type from the parameter they are passed to.
 * BodyJudge turns records into bodies and back through Carried, and leaves the comparison of
 * bodies to the device. The name of the example has to be set before the call, and out is compared
 * after it.
 */
#pragma once

#include <gtest/gtest.h>

#include <any>
#include <concepts>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeindex>
#include <vector>

#include "tests/DeviceProgram.h"
#include "tests/vexcore/TestAccount.h"
#include "tests/vexcore/configure/Carried.h"
#include "vexcore/PrivilegeGroup.h"
#include "vexcore/PrivilegeUser.h"
#include "vexcore/domain/AlarmEventXml.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/protocol/CommandBody.h"

namespace vexcore {

/// The simulated device, and how its bodies and the library's records become one another.
class BodyJudge {
public:
    /// What the device answers to a line: the text of its one value.
    std::string tell(const std::string& line) const {
        const std::string answer = program_.tell(line);
        // The value starts behind the first colon and blank, and one closing character follows it.
        // With a text of 11 characters such as {"x": "ab"} it starts at 6; both quotes are dropped
        // too, which leaves the 2 characters ab.
        const std::size_t begin = answer.find(": ") + 2;
        const bool isText = answer[begin] == '"';
        return answer.substr(begin + isText, answer.size() - begin - 1 - 2 * isText);
    }
    std::uint16_t port() const { return program_.port(); }

    /// The values in bodies.txt.
    template <class Value>
    Value read(const std::string& name) const {
        const std::string body = fromHex(tell("body " + name));
        if constexpr (std::is_same_v<Value, std::string>) {
            // A text ends at its first null; compareText() puts one back before it asks the
            // device.
            return body.substr(0, body.find('\0'));
        } else {
            return readRecord<Value>(body, name);
        }
    }

    /// Nothing, or how a value differs from what the device tells.
    template <class Value>
    std::string compare(const std::string& name, const Value& value) const {
        std::string difference = tell("told " + name + " " + toHex(write(name, value)));
        // The device may keep a list where the operation takes a single record, so the value is
        // tried once more as a list of one. If that differs too, the first difference is told.
        if constexpr (!isList<Value>) {
            if (!difference.empty() &&
                tell("told " + name + " " + toHex(write(name, std::vector<Value>{value}))).empty())
                return "";
        }
        return difference;
    }

    std::string compareText(const std::string& name, const std::string& text) const {
        return tell("told " + name + " " + toHex(text + '\0'));
    }

private:
    // Whatever has front() counts as a list. A std::string has it too, but read() and
    // Filled::compare() handle texts before they get here.
    template <class Value>
    static constexpr bool isList = requires(Value value) {
        value.front();
    };

    template <class Value>
    static Value readRecord(const std::string& body, const std::string& name) {
        Value value{};
        if (readInto(body, name, value)) return value;
        if constexpr (!isList<Value>) {
            // The body may hold a list although the operation takes one record; then the first
            // entry is used, and an empty list counts as a failure.
            std::vector<Value> list;
            if (readInto(body, name, list) && !list.empty()) return list.front();
        }
        // Marks the test as failed but goes on with a default value, so the remaining checks still
        // run.
        ADD_FAILURE() << "an operation takes something else than " << name;
        return value;
    }

    static const CommandRow& rowOf(const std::string& name) {
        // Static because the function returns a reference.
        static const CommandRow users{.number = 1020, .name = ""};
        if (name.starts_with("401/")) return configureRow(std::stoi(name.substr(4)));
        if (name.starts_with("1020/")) return users;
        // Takes the number behind the slash. Without a slash, find() gives npos, and adding 1
        // makes that 0, so 737 is read from its start.
        return commandRow(std::stoi(name.substr(name.find('/') + 1)));  // pieces have the form of their question
    }

    template <class Value>
    static std::string write(const std::string& name, const Value& value) {
        if constexpr (requires { alarmEventsToXml(value); }) {
            return alarmEventsToXml(value) + '\0';
        } else {
            std::string body;
            // The wrapped record may be a temporary, which lives until the end of this statement;
            // that is why wrapping and writing happen in one.
            writeBody(refer(Carried<Value>::wrap(value)), rowOf(name), body);
            return body;
        }
    }
    template <class Value>
    static bool readInto(const std::string& body, const std::string& name, Value& value) {
        if constexpr (requires { alarmEventsToXml(value); }) return alarmEventsFromXml(body, value);
        // A single alarm event is never read directly; the false sends readRecord() on to the list
        // form.
        if constexpr (requires { alarmEventsToXml(std::vector<Value>{value}); }) return false;
        typename Carried<Value>::Record record{};
        if (readBody(body, rowOf(name), refer(record)) != 0) return false;
        value = Carried<Value>::unwrap(record);
        // A binary body is accepted only if writing the value again gives the same bytes;
        // otherwise readRecord() goes on to the list.
        return !rowOf(name).isBinary || write(name, value) == body;  // a list's bytes can look like those of a record
    }

    static std::string toHex(std::string_view bytes) {
        std::string text;
        for (const char byte : bytes) {
            // The upper half comes first: byte 167 gives 10 and then 7, which is a7.
            for (const int shift : {4, 0}) text += "0123456789abcdef"[static_cast<unsigned char>(byte) >> shift & 15];
        }
        return text;
    }
    static std::string fromHex(const std::string& text) {
        std::string bytes;
        // Two digits make a byte; a single one left over at the end is ignored.
        for (std::size_t i = 0; i + 1 < text.size(); i += 2)
            bytes += static_cast<char>(std::stoi(text.substr(i, 2), nullptr, 16));
        return bytes;
    }

    const DeviceProgram program_{{"--older"}};
};

/// Stands in a row for the record that an operation takes, and finds out its type.
class Example {
public:
    explicit Example(const BodyJudge& judge) : judge_(judge) {}

    // Offered for classes only, so that an example can't turn into a number or a pointer by
    // accident.
    template <class Record>
    requires std::is_class_v<Record>
    operator const Record&() const { return as<Record>(); }
    template <class Record>
    const Record& as() const {
        // Kept for each type until the name changes, because the call receives a reference. The
        // repeated calls of one walk thus read the body once.
        std::any& kept = kept_[typeid(Record)];
        if (!kept.has_value()) kept = judge_.read<Record>(name_);
        return *std::any_cast<Record>(&kept);
    }
    void setName(const std::string& name) {
        name_ = name;
        kept_.clear();
    }

private:
    const BodyJudge& judge_;
    std::string name_;
    mutable std::map<std::type_index, std::any> kept_;
};

/// Stands in a row for a record of the test's own, with another value in each field.
class Sample {
public:
    template <class Record>
    operator const Record&() const {
        return as<Record>();
    }
    template <class Record>
    static const Record& as() {
        // Made once for each record type. Field i gets the value 100 + i, so fields 0 and 2 hold
        // 100 and 102 even if field 1 isn't in the XML; a field that lands in the wrong place is
        // noticed.
        static const Record sample = [] {
            std::string xml = std::string("<") + Record::form.name;
            for (std::size_t i = 0; i < Record::form.fieldCount; ++i) {
                if (Record::form.fields[i].inXml)
                    xml += std::string(" ") + Record::form.fields[i].name + "=\"" + std::to_string(100 + i) + "\"";
            }
            Record record;
            EXPECT_TRUE(parseXmlString(xml + "/>", record)) << xml;
            return record;
        }();
        return sample;
    }
};

/// Stands in a row for what an operation fills, and finds out its type.
class Filled {
public:
    explicit Filled(const BodyJudge& judge) : judge_(judge) {}

    template <class Value>
    operator Value&() {
        return as<Value>();
    }
    template <class Value>
    Value& as() {
        // Each conversion makes a fresh value, so nothing that a refused call left can pass for a
        // result. The comparison shares ownership and keeps the value alive after the call; only
        // the latest conversion is compared. It also holds this, so the object must stay where it
        // is.
        const auto value = std::make_shared<Value>();
        compare_ = [this, value](const std::string& expected) { return compare(expected, *value); };
        return *value;
    }
    /// Memory of the application's own.
    char* text() {
        compare_ = [this](const std::string& expected) { return compare(expected, std::string(text_)); };
        return text_;
    }
    int& length() { return length_; }

    // Needs a conversion or text() beforehand, as an empty std::function throws when it is called.
    std::string compareWith(const std::string& expected) const { return compare_(expected); }

private:
    template <class Value>
    std::string compare(const std::string& expected, const Value& value) const {
        // Comes before the numbers, since bool is arithmetic too and would otherwise be compared
        // as 1 or 0.
        if constexpr (std::is_same_v<Value, bool>) {
            return compare(expected, std::string(value ? "true" : "false"));
        } else if constexpr (std::is_arithmetic_v<Value>) {
            return compare(expected, std::to_string(value));
        } else if constexpr (std::is_same_v<Value, std::string>) {
            // Behind 401/ stands the name of a body that the device knows; other expected texts
            // are written out in the row itself.
            if (expected.starts_with("401/")) return judge_.compareText(expected, value);
            return value == expected ? "" : value + " instead of " + expected;
        } else {
            if constexpr (requires { Value::form; }) {
                if (expected == "the record") return value == Sample::as<Value>() ? "" : "another record";
            }
            // For a list, the same words mean exactly one entry, equal to the sample.
            if constexpr (requires { Value::value_type::form; }) {
                if (expected == "the record")
                    return value == Value{Sample::as<typename Value::value_type>()} ? "" : "other records";
            }
            return judge_.compare(expected, value);
        }
    }

    const BodyJudge& judge_;
    std::function<std::string(const std::string&)> compare_;
    char text_[512] = {};
    int length_ = 0;
};

template <class Object>
int open(Object& object) {
    // Chosen at compile time: a class whose open() needs an argument gets the name of the protocol
    // file.
    if constexpr (requires { object.open(); }) {
        return object.open();
    } else {
        return object.open("ThirdProtocolConfigure.xml");
    }
}

/// Walks the rows of operations.txt, whose head tells how.
class OperationWalk {
public:
    DeviceInfoEx getAccount() const { return testAccount(judge_.port()); }

    /// A rule for how the device answers.
    void tell(const std::string& rule) const { judge_.tell(rule); }

    /// Compares what the device was asked since the last time.
    void expect(const std::string& requests) const { EXPECT_EQ(judge_.tell("expect " + requests), ""); }

    /// A document that only names its command.
    static std::string question() {
        const std::string text = writeQuestion(configureRow(200));
        return text.substr(0, text.size() - 1);
    }
    static PrivilegeUser user(const char* name) {
        PrivilegeUser user;
        user.setUserName(name);
        return user;
    }
    static PrivilegeGroup group(int id) {
        PrivilegeGroup group;
        group.setGroupId(id);
        return group;
    }

    void row(const std::string& operation, const std::string& request, const std::string& answer,
             const std::function<int()>& call) {
        const testing::ScopedTrace trace(__FILE__, __LINE__, operation);
        const bool hasKinds = request.find("{form}") != std::string::npos;
        // A request with {form} is walked twice, first with nothing in its place and then with
        // xml. The member itself counts, so that the call can read which kind is due.
        for (kind = 1; kind <= (hasKinds ? 2 : 1); ++kind) walk(request, answer, call);
        kind = 1;
    }

private:
    void walk(std::string request, std::string answer, const std::function<int()>& call) {
        if (const std::size_t at = request.find("{form}"); at != std::string::npos)
            request.replace(at, 6, kind == 2 ? "xml" : "");
        // The command of the last request, to which the refusals and the example belong: from
        // "401/27 1 + 401/27 2" remains 401/27.
        std::string last = request.substr(request.rfind(" + ") == std::string::npos ? 0 : request.rfind(" + ") + 3);
        last = last.substr(0, last.find(' '));
        example.setName(last);

        // Everything under 1020 shares one rule, whatever follows the slash.
        const std::string refused = last.starts_with("1020/") ? "1020" : last;
        std::vector<std::string> refusals{refused + " result=-505"};
        // What follows also= makes a second refusal with the same result and other answers. It is
        // cut off afterwards, so that only the expected value remains.
        if (const std::size_t also = answer.find(" also="); also != std::string::npos) {
            refusals.push_back(refusals.front() + " answers=" + answer.substr(also + 6));
            answer.resize(also);
        }
        for (const std::string& rule : refusals) {
            judge_.tell(rule);
            EXPECT_EQ(call(), -505) << rule;
        }
        // Without a result the rule lifts the refusal, and the next line drops the requests of the
        // refused calls, so that the comparison at the end sees only the call that succeeds.
        judge_.tell(refused);
        judge_.tell("expect");
        EXPECT_EQ(call(), 0) << request;
        if (!answer.empty()) {
            EXPECT_EQ(out.compareWith(answer), "");
        }
        expect(request);
    }

    // Declared before example and out, which keep references to it.
    const BodyJudge judge_;

public:
    Example example{judge_};
    Sample record;
    Filled out{judge_};
    std::uint8_t kind = 1;  ///< of the head
};

}  // namespace vexcore
