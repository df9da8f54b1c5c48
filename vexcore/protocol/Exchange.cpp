#include "vexcore/protocol/Exchange.h"

#include "base/log/DebugPrinter.h"
#include "vexcore/Results.h"
#include "vexcore/protocol/AnswerPieces.h"
#include "vexcore/protocol/CommandBody.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/ResponseCommand.h"

namespace vexcore {
namespace {

/// For whoever looks for a fault: what was asked, and what came of it. What travels may be secret and stays untold.
int tell(const CommandRow& row, int result) {
    quenor::DebugPrinter::print(result == 0 ? 3 : 1, "%s: %d\n", row.name, result);
    return result;
}

/// An answer that holds nothing but a result.
int readResult(std::string_view answer, int command, const CommandRow& row) {
    ResponseCommand response;
    if (const int result = response.read(answer)) return result;
    if (row.refusedAs != 0 && response.command == row.refusedAs) response.command = command;
    return response.resultOf(command);
}

/// What stands in place of an answer with content: mostly, a good result is none then.
int readRefusal(std::string_view answer, int command, const CommandRow& row) {
    const int result = readResult(answer, command, row);
    return result == 0 && !row.isEmptyWhenDone ? Result::UnexpectedResponse : result;
}

/// The body of an answer that is a command of its own; none when a good result may stand in its place.
int readAnswer(std::string_view answer, int answerCommand, int command, const CommandRow& row, std::string_view& body) {
    CommandHead head;
    if (!head.read(answer)) return Result::DamagedCommandHead;
    if (head.commandId != answerCommand) return readRefusal(answer, command, row);
    body = answer.substr(CommandHead::length);
    // Whoever reads fields notices by himself where they end; some devices tell another length.
    const CommandRow& answered = answerCommand == configureCommandId ? row : commandRow(answerCommand);
    const bool fits = answered.isBinary || answered.hasAnyLength || head.bodyLength == body.size();
    return fits ? 0 : Result::DamagedCommandBody;
}

/// False when the record has no such form.
bool writeRequest(ConstRecordRef request, const CommandRow& row, Exchange::TextBehind behind, std::string& body) {
    if (request && !writeBody(request, row, body)) return false;
    if (behind) body.append(*behind) += '\0';
    return true;
}

}  // namespace

ConfigureHead Exchange::headOf(int subCommand, const ConfigureParam& param, Operator operation) const {
    const CommandRow& row = configureRow(subCommand);
    ConfigureHead head;
    head.isXml = row.hasXmlHead || hasXmlHeads_;
    head.operatorType = static_cast<std::uint8_t>(operation);
    head.subCommandId = static_cast<std::uint16_t>(subCommand);
    head.param = param;
    if (!row.isNameless) {
        head.param.deviceId = device_.deviceId;
        head.param.deviceType = device_.deviceType;
    }
    return head;
}

int Exchange::talk(int command, std::string_view body, std::string& answer, std::uint8_t version) {
    const auto take = [&answer](std::string received) {
        answer = std::move(received);
        return NextStep{};
    };
    return channel_.exchange(buildCommand(command, body, device_.deviceId, version), take, timeoutMs_);
}

int Exchange::setPart(const ConfigureHead& head, std::string_view body) {
    const CommandRow& row = configureRow(head.subCommandId);
    std::string answer;
    if (const int result = talk(configureCommandId, head.write().append(body), answer, row.setVersion)) {
        return tell(row, result);
    }
    return tell(row, readResult(answer, configureCommandId, row));
}

int Exchange::getPart(const ConfigureHead& head, std::string_view question, std::string& body) {
    const CommandRow& row = configureRow(head.subCommandId);
    std::string answer;
    if (const int result = talk(configureCommandId, head.write().append(question), answer)) return tell(row, result);
    std::string_view rest;
    if (const int result = tell(row, readAnswer(answer, configureCommandId, configureCommandId, row, rest)))
        return result;
    if (rest.empty() && row.isEmptyWhenDone) return 0;
    ConfigureHead answered;
    answered.isXml = head.isXml;
    answered.subCommandId = head.subCommandId;  // an answer that doesn't say belongs to the question
    std::size_t taken = 0;
    if (const int result = answered.read(rest, taken)) return result;
    const bool saysItself = row.isDocument || row.hasAnyNumber;  // by its element's name
    if (answered.subCommandId != head.subCommandId && !saysItself) return Result::OtherCommand;
    body = rest.substr(taken);
    return 0;
}

int Exchange::setFrom(int subCommand, const ConfigureParam& param, ConstRecordRef value, Operator operation) {
    const CommandRow& row = configureRow(subCommand);
    if (!canCarry(value, row)) return Result::InvalidParameter;
    std::string body;
    return writeBody(value, row, body) ? setPart(headOf(subCommand, param, operation), body) : Result::NoRoom;
}

int Exchange::getInto(int subCommand, const ConfigureParam& param, ConstRecordRef wanted, Operator operation,
                      RecordRef out) {
    const CommandRow& row = configureRow(subCommand);
    std::string question, answer;
    if (!wanted) {
        question = writeQuestion(row);
    } else if (!writeBody(wanted, row, question)) {
        return Result::NoRoom;
    }
    const int result = getPart(headOf(subCommand, param, operation), question, answer);
    const bool isOver = result != 0 || (answer.empty() && row.isEmptyWhenDone);
    return isOver ? result : readBody(answer, row, out);
}

int Exchange::setText(int subCommand, const ConfigureParam& param, std::string_view text) {
    ConfigureHead head = headOf(subCommand, param, Operator::set);
    head.isXml = false;
    return setPart(head, std::string(text) + '\0');
}

int Exchange::getText(int subCommand, const ConfigureParam& param, std::string& answer, std::string_view question) {
    const std::string asked = question.empty() ? writeQuestion(configureRow(subCommand)) : std::string(question) + '\0';
    ConfigureHead head = headOf(subCommand, param, Operator::get);
    head.isXml = false;
    std::string read;
    const int result = getPart(head, asked, read);
    if (result == 0) answer = read.substr(0, read.find('\0'));
    return result;
}

int Exchange::askPartInto(int subCommand, const ConfigureParam& param, ConstRecordRef value, int answerCommand,
                          RecordRef out, Operator operation) {
    const CommandRow& row = configureRow(subCommand);
    std::string body = headOf(subCommand, param, operation).write();
    if (!writeBody(value, row, body)) return Result::NoRoom;
    std::string answer;
    if (const int result = talk(configureCommandId, body, answer, row.setVersion)) return tell(row, result);
    std::string_view rest;
    const int result = tell(row, readAnswer(answer, answerCommand, configureCommandId, row, rest));
    return result == 0 ? readBody(rest, commandRow(answerCommand), out) : result;
}

int Exchange::sendFrom(int command, ConstRecordRef request, TextBehind behind) {
    std::string body;
    return writeRequest(request, commandRow(command), behind, body) ? sendBytes(command, body) : Result::NoRoom;
}

int Exchange::sendBytes(int command, std::string_view body, std::uint8_t version) {
    const CommandRow& row = commandRow(command);
    std::string answer;
    if (const int result = talk(command, body, answer, version)) return tell(row, result);
    return tell(row, readResult(answer, command, row));
}

int Exchange::askInto(int command, ConstRecordRef request, TextBehind behind, std::uint8_t version, int answerCommand,
                      RecordRef out) {
    std::string body, answer;
    if (!writeRequest(request, commandRow(command), behind, body)) return Result::NoRoom;
    if (const int result = askBytes(command, body, answerCommand, answer, version)) return result;
    return readBody(answer, commandRow(answerCommand), out);
}

int Exchange::askBytes(int command, std::string_view body, int answerCommand, std::string& out, std::uint8_t version) {
    const CommandRow& row = commandRow(command);
    std::string answer;
    if (const int result = talk(command, body, answer, version)) return tell(row, result);
    std::string_view read;
    const int result = tell(row, readAnswer(answer, answerCommand, command, row, read));
    if (result == 0) out = read;
    return result;
}

int Exchange::askForPiecesInto(int command, ConstRecordRef request, int answerCommand, RecordRef out) {
    const CommandRow& row = commandRow(command);
    std::string body;
    if (!writeBody(request, row, body)) return Result::NoRoom;
    AnswerPieces pieces;
    int result = 0;
    const auto take = [&](const std::string& answer) {
        std::string_view piece;
        result = readAnswer(answer, answerCommand, command, row, piece);
        if (result != 0) return NextStep{};
        result = pieces.add(piece);
        if (result != 0) return NextStep{.isBroken = true};
        const ResponseCommand acknowledgement{.command = answerCommand};
        return NextStep{pieces.isComplete(),
                        buildCommand(ResponseCommand::commandId, acknowledgement.write(), device_.deviceId)};
    };
    const std::string question = buildCommand(command, body, device_.deviceId);
    if (const int failure = channel_.exchange(question, take, timeoutMs_)) return tell(row, failure);
    if (tell(row, result) != 0) return result;
    const std::string joined = pieces.join();
    return joined.empty() ? 0 : readBody(joined, row, out);  // in the question's form; nothing found has no pieces
}

}  // namespace vexcore
