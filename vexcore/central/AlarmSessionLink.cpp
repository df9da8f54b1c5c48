#include "vexcore/central/AlarmSessionLink.h"

#include <algorithm>
#include <utility>

#include "dictionary/engine/ByteFields.h"
#include "platform/Poll.h"
#include "vexcore/Results.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/domain/TimeForms.h"
#include "vexcore/messages/AlarmResponse.h"
#include "vexcore/protocol/CommandBody.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/ResponseCommand.h"

namespace vexcore {
namespace {

constexpr int handshakeCommand = 552;
constexpr int noticeCommand = 555;
constexpr std::size_t mostEarly = 1000;

template <class Content>
int readContent(const std::string& command, const CommandHead& head, Content& content) {
    const std::string_view body = std::string_view(command).substr(CommandHead::length);
    if (body.empty() || body.size() != head.bodyLength) return Result::DamagedCommandBody;
    Content fresh;
    const int result = readBody(body, commandRow(head.commandId), refer(fresh));
    if (result == 0) content = std::move(fresh);
    return result;
}

/// Devices tell the time as a count, as a calendar time, or both.
void completeTime(AlarmInfoEx& alarm) {
    std::uint32_t seconds = alarm.getAlarmTime();
    TimeStruct calendar = alarm.getStructAlarmTime();
    syncTimeWithTimeStruct(seconds, calendar);
    alarm.setAlarmTime(seconds);
    alarm.setStructAlarmTime(calendar);
}

}  // namespace

AlarmSessionLink::AlarmSessionLink(DeviceConnection& connection, std::string deviceId)
    : connection_(connection), deviceId_(std::move(deviceId)) {}

int AlarmSessionLink::receive(AlarmInfo& alarm, std::vector<AlarmInfoEx>& list, int& kind, int timeoutMs) {
    std::string command;
    const int result = hear(command, timeoutMs);
    return result == 0 ? read(command, alarm, list, kind) : result;
}

int AlarmSessionLink::hear(std::string& command, int timeoutMs) {
    if (early_.empty()) return connection_.hear(command, timeoutMs);
    command = std::move(early_.front());
    early_.pop_front();
    return 0;
}

int AlarmSessionLink::read(const std::string& command, AlarmInfo& alarm, std::vector<AlarmInfoEx>& list, int& kind) {
    CommandHead head;
    if (!head.read(command)) return Result::DamagedCommandHead;
    if (head.commandId != oneAlarm && head.commandId != alarmList) return Result::OtherCommand;
    kind = head.commandId;
    if (kind == oneAlarm) return readContent(command, head, alarm);
    const int result = readContent(command, head, list);
    if (result == 0) std::ranges::for_each(list, completeTime);
    return result;
}

int AlarmSessionLink::sendSessionNotice(int sequenceId) {
    const quenor::Endpoint peer = connection_.getPeer();
    AlarmResponse notice;
    notice.setSequenceId(sequenceId);
    notice.setIP(peer.address.c_str());
    notice.setPort(peer.port);
    unsent_ += connection_.writeReply(buildCommand(noticeCommand, createXmlString(notice) + '\0', deviceId_));
    return sendRest();
}

/// Who has left can't be told any more. Its last alarms are still to be received, and its end shows behind them.
int AlarmSessionLink::sendRest() {
    const int result = connection_.sendRest(unsent_);
    if (result != Result::CannotSend) return result;
    unsent_.clear();
    return 0;
}

int AlarmSessionLink::openAlarmChannel(std::uint32_t first, std::uint32_t second, int timeoutMs) {
    const std::string body = quenor::ByteWriter().write(first).write(second).bytes();
    if (const int result = connection_.tell(buildCommand(handshakeCommand, body, deviceId_))) return result;
    const quenor::PollDeadline deadline(timeoutMs);
    for (std::string command; early_.size() < mostEarly;) {
        if (const int result = connection_.hear(command, deadline.left())) return result;
        CommandHead head;
        if (head.read(command) && head.commandId != ResponseCommand::commandId) {
            early_.push_back(std::move(command));
            continue;
        }
        ResponseCommand answer;
        const int result = answer.read(command);
        return result == 0 ? answer.resultOf(handshakeCommand) : result;
    }
    return connection_.giveUp(Result::QueueFull);
}

}  // namespace vexcore
