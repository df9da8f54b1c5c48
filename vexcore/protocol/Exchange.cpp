#include "vexcore/protocol/Exchange.h"

#include "dictionary/engine/BinaryForm.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/CommandTable.h"

namespace vexcore {
namespace {

constexpr std::size_t emptyRequest = 40;  // zero bytes behind the head of a question

/// False when the record has no such form.
bool writeBody(ConstRecordRef record, const CommandRow& row, std::string& body) {
    if (!row.isBinary) {
        body += recordToXml(record);
        if (row.hasZeroAtEnd) body += '\0';
        return true;
    }
    quenor::ByteWriter out;
    const bool written = record.list ? quenor::writeBinaryList(record.value, *record.list, *record.form, out)
                                     : quenor::writeBinary(record.value, *record.form, out);
    body += out.bytes();
    return written;
}

int readBody(std::string_view body, const CommandRow& row, RecordRef record) {
    bool read = false;
    if (row.isBinary) {
        quenor::ByteReader in(body);
        read = record.list ? quenor::readBinaryList(in, *record.list, *record.form, record.value)
                           : quenor::readBinary(in, *record.form, record.value);
    } else {
        read = recordFromXml(std::string(body.substr(0, body.find('\0'))), record);
    }
    return read ? 0 : -404;
}

/// An answer that holds nothing but a result.
int readResult(std::string_view answer, int command) {
    ResponseCommand response;
    const int result = response.read(answer);
    return result == 0 ? response.resultOf(command) : result;
}

/// The same where more was asked for: a good result is no answer then.
int readRefusal(std::string_view answer, int command) {
    const int result = readResult(answer, command);
    return result == 0 ? -501 : result;
}

/// An answer that is a command of its own.
int readAnswer(std::string_view answer, int answerCommand, int command, RecordRef out) {
    CommandHead head;
    if (!head.read(answer)) return -402;
    if (head.commandId != answerCommand) return readRefusal(answer, command);
    const std::string_view body = answer.substr(CommandHead::length);
    return head.bodyLength == body.size() ? readBody(body, commandRow(answerCommand), out) : -404;
}

}  // namespace

std::string Exchange::headOf(int subCommand, const ConfigureParam& param, Operator operation, bool asXml) const {
    ConfigureHead head;
    head.operatorType = static_cast<std::uint8_t>(operation);
    head.subCommandId = static_cast<std::uint16_t>(subCommand);
    head.param = param;
    head.param.deviceId = device_.deviceId;
    head.param.deviceType = device_.deviceType;
    return head.write(asXml);
}

int Exchange::setFrom(int subCommand, const ConfigureParam& param, ConstRecordRef value, HeadFormat format,
                      Operator operation) {
    const CommandRow& row = configureRow(subCommand);
    std::string body = headOf(subCommand, param, operation, row.hasXmlHead || format != binaryHead);
    if (!writeBody(value, row, body)) return -2;
    std::string answer;
    const std::string command = buildCommand(configureCommandId, body, device_.deviceId, row.setVersion);
    if (const int result = channel_.exchange(command, answer, timeoutMs_)) return result;
    return readResult(answer, configureCommandId);
}

int Exchange::getInto(int subCommand, const ConfigureParam& param, RecordRef out, HeadFormat format) {
    const CommandRow& row = configureRow(subCommand);
    const bool asXml = row.hasXmlHead || format != binaryHead;
    const std::string body = headOf(subCommand, param, Operator::get, asXml) + std::string(emptyRequest, '\0');
    std::string answer;
    const std::string command = buildCommand(configureCommandId, body, device_.deviceId);
    if (const int result = channel_.exchange(command, answer, timeoutMs_)) return result;

    CommandHead head;
    if (!head.read(answer)) return -402;
    if (head.commandId != configureCommandId) return readRefusal(answer, configureCommandId);
    const std::string_view rest = std::string_view(answer).substr(CommandHead::length);
    if (head.bodyLength != rest.size()) return -404;
    ConfigureHead configure;
    std::size_t taken = 0;
    if (const int result = configure.read(rest, asXml, taken)) return result;
    if (configure.subCommandId != subCommand) return -401;
    return readBody(rest.substr(taken), row, out);
}

int Exchange::sendBytes(int command, std::string_view body, std::uint8_t version) {
    std::string answer;
    const std::string request = buildCommand(command, body, device_.deviceId, version);
    const int result = channel_.exchange(request, answer, timeoutMs_);
    return result == 0 ? readResult(answer, command) : result;
}

int Exchange::askBytes(int command, std::string_view body, int answerCommand, std::string& out) {
    std::string answer;
    if (const int result = channel_.exchange(buildCommand(command, body, device_.deviceId), answer, timeoutMs_)) {
        return result;
    }
    CommandHead head;
    if (!head.read(answer)) return -402;
    if (head.commandId != answerCommand) return readRefusal(answer, command);
    if (head.bodyLength != answer.size() - CommandHead::length) return -404;
    answer.erase(0, CommandHead::length);
    out = std::move(answer);
    return 0;
}

int Exchange::askPartInto(int subCommand, const ConfigureParam& param, ConstRecordRef value, int answerCommand,
                          RecordRef out, Operator operation) {
    const CommandRow& row = configureRow(subCommand);
    std::string body = headOf(subCommand, param, operation, row.hasXmlHead);
    if (!writeBody(value, row, body)) return -2;
    std::string answer;
    const std::string command = buildCommand(configureCommandId, body, device_.deviceId, row.setVersion);
    if (const int result = channel_.exchange(command, answer, timeoutMs_)) return result;
    const int result = readAnswer(answer, answerCommand, configureCommandId, out);
    return result == -501 ? readAnswer(answer, answerCommand, subCommand, out) : result;  // refusals name either number
}

int Exchange::sendFrom(int command, ConstRecordRef request) {
    std::string body;
    if (request && !writeBody(request, commandRow(command), body)) return -2;
    std::string answer;
    if (const int result = channel_.exchange(buildCommand(command, body, device_.deviceId), answer, timeoutMs_)) return result;
    return readResult(answer, command);
}

int Exchange::askInto(int command, ConstRecordRef request, int answerCommand, RecordRef out) {
    std::string body;
    if (request && !writeBody(request, commandRow(command), body)) return -2;
    std::string answer;
    if (const int result = channel_.exchange(buildCommand(command, body, device_.deviceId), answer, timeoutMs_)) return result;
    return readAnswer(answer, answerCommand, command, out);
}

}  // namespace vexcore
