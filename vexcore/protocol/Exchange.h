#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "vexcore/Results.h"
#include "vexcore/domain/RecordRef.h"
#include "vexcore/protocol/CommandChannel.h"
#include "vexcore/protocol/CommandTable.h"
#include "vexcore/protocol/ConfigureHead.h"

namespace vexcore {

/// Hands out what was asked for alone. Result::DamagedCommandBody when the device has no such thing: the record of
/// another would be written back to it.
template <class Record>
int takeOnly(std::vector<Record>&& found, Record& out) {
    if (found.empty()) return Result::DamagedCommandBody;
    out = std::move(found.front());
    return 0;
}

/// The one way in which a device is asked and told something. Results are 0, an error code of ours, or the code by
/// which the device refuses. What the caller passes for an answer is replaced only on success.
class Exchange {
public:
    /// The parameter's device fields go into every head of a part; some devices read these heads as XML.
    Exchange(CommandChannel& channel, int timeoutMs, ConfigureParam device, bool hasXmlHeads = false)
        : channel_(channel), timeoutMs_(timeoutMs), device_(std::move(device)), hasXmlHeads_(hasXmlHeads) {}

    /// For what keeps a device busy; an application may wait longer still.
    Exchange& waitAtLeast(int milliseconds) {
        timeoutMs_ = std::max(timeoutMs_, milliseconds);
        return *this;
    }

    // Parts of a device, by the number of command 401's sub-command.

    template <class Content>
    int get(int subCommand, const ConfigureParam& param, Content& out) {
        return fill(out, [&](RecordRef read) { return getInto(subCommand, param, {}, Operator::get, read); });
    }

    /// One of a list. Where nobody may have set it yet, an empty list gives a new record with its number.
    template <class Record>
    int getOne(int subCommand, const ConfigureParam& param, Record& out) {
        std::vector<Record> read;
        const int result = get(subCommand, param, read);
        return result == 0 ? takeOne(subCommand, param, std::move(read), out) : result;
    }
    /// The same of a list that was read otherwise.
    template <class Record>
    static int takeOne(int subCommand, const ConfigureParam& param, std::vector<Record>&& read, Record& out) {
        if (read.empty() && configureRow(subCommand).mayBeUnset) read.push_back(makeUnset<Record>(param));
        return takeOnly(std::move(read), out);
    }

    /// Asks with a record that says what is wanted.
    template <class Wanted, class Content>
    int select(int subCommand, const ConfigureParam& param, const Wanted& wanted, Content& out,
               Operator operation = Operator::get) {
        return fill(out, [&](RecordRef read) { return getInto(subCommand, param, refer(wanted), operation, read); });
    }

    template <class Content>
    int set(int subCommand, const ConfigureParam& param, const Content& value, Operator operation = Operator::set) {
        return setFrom(subCommand, param, refer(value), operation);
    }

    template <class Record>
    int setOne(int subCommand, const ConfigureParam& param, const Record& value, Operator operation = Operator::set) {
        return set(subCommand, param, std::vector<Record>{value}, operation);
    }

    // Parts that hold nothing but one value, by the accessor of their record.

    template <class Record, class Held, class Value>
    int getValue(int subCommand, const ConfigureParam& param, Held (Record::*getter)() const, Value& value) {
        Record read;
        const int result = get(subCommand, param, read);
        if (result == 0) value = static_cast<Value>((read.*getter)());
        return result;
    }
    template <class Record, class Held>
    int setValue(int subCommand, const ConfigureParam& param, bool (Record::*setter)(Held), Held value) {
        Record record;
        (record.*setter)(value);
        return set(subCommand, param, record);
    }

    // Parts as the text that stands for them; the heads before texts are always binary.

    int setText(int subCommand, const ConfigureParam& param, std::string_view text);
    /// Without a question, the usual one is sent.
    int getText(int subCommand, const ConfigureParam& param, std::string& answer, std::string_view question = {});

    /// Sends a part that a command of its own answers.
    template <class Request, class Content>
    int askPart(int subCommand, const ConfigureParam& param, const Request& value, int answerCommand, Content& out,
                Operator operation = Operator::set) {
        return fill(out, [&](RecordRef read) {
            return askPartInto(subCommand, param, refer(value), answerCommand, read, operation);
        });
    }

    // Commands with a number of their own, with a body or without. `behind`, where there is one, follows the body as a
    // text with a zero byte.

    using TextBehind = std::optional<std::string_view>;

    int send(int command) { return sendBytes(command, {}); }
    template <class Content>
    int send(int command, const Content& request, TextBehind behind = {}) {
        return sendFrom(command, refer(request), behind);
    }

    /// One that another command answers.
    template <class Content>
    int ask(int command, int answerCommand, Content& out) {
        return fill(out, [&](RecordRef read) { return askInto(command, {}, {}, 1, answerCommand, read); });
    }
    template <class Request, class Content>
    int ask(int command, const Request& request, int answerCommand, Content& out, TextBehind behind = {},
            std::uint8_t version = 1) {
        return fill(out, [&](RecordRef read) {
            return askInto(command, refer(request), behind, version, answerCommand, read);
        });
    }

    /// One whose answer comes in numbered pieces.
    template <class Request, class Content>
    int askForPieces(int command, const Request& request, int answerCommand, Content& out) {
        return fill(out,
                    [&](RecordRef read) { return askForPiecesInto(command, refer(request), answerCommand, read); });
    }

    // Commands whose bodies are no record.

    int sendBytes(int command, std::string_view body, std::uint8_t version = 1);
    int askBytes(int command, std::string_view body, int answerCommand, std::string& out, std::uint8_t version = 1);

private:
    template <class Content, class Ask>
    int fill(Content& out, Ask ask) {
        Content read;
        const int result = ask(refer(read));
        if (result == 0) out = std::move(read);
        return result;
    }

    template <class Record>
    static Record makeUnset(const ConfigureParam& param) {
        Record record;
        if constexpr (requires { record.setAlarmInId(0); }) record.setAlarmInId(param.alarmInId);
        if constexpr (requires { record.setCameraId(0); }) record.setCameraId(param.cameraId);
        if constexpr (requires { record.setCameraID(0); }) record.setCameraID(param.cameraId);
        return record;
    }

    int getInto(int subCommand, const ConfigureParam& param, ConstRecordRef wanted, Operator operation, RecordRef out);
    int setFrom(int subCommand, const ConfigureParam& param, ConstRecordRef value, Operator operation);
    int askPartInto(int subCommand, const ConfigureParam& param, ConstRecordRef value, int answerCommand, RecordRef out,
                    Operator operation);
    int sendFrom(int command, ConstRecordRef request, TextBehind behind);
    int askInto(int command, ConstRecordRef request, TextBehind behind, std::uint8_t version, int answerCommand,
                RecordRef out);
    int askForPiecesInto(int command, ConstRecordRef request, int answerCommand, RecordRef out);

    ConfigureHead headOf(int subCommand, const ConfigureParam& param, Operator operation) const;
    int setPart(const ConfigureHead& head, std::string_view body);
    int getPart(const ConfigureHead& head, std::string_view question, std::string& body);
    /// Sends a command and takes its one answer.
    int talk(int command, std::string_view body, std::string& answer, std::uint8_t version = 1);

    CommandChannel& channel_;
    int timeoutMs_;
    const ConfigureParam device_;
    const bool hasXmlHeads_;
};

}  // namespace vexcore
