#include "vexcore/files/FileConnector.h"

#include <limits>
#include <span>
#include <string_view>
#include <tuple>

#include "base/time/DateTime.h"
#include "dictionary/engine/ByteFields.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/Results.h"
#include "vexcore/VideoInfo.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/domain/TimeForms.h"
#include "vexcore/media/AVFrameInfoHead.h"
#include "vexcore/messages/FileOpen.h"
#include "vexcore/messages/FileSeek.h"
#include "vexcore/messages/RecordInfoList.h"
#include "vexcore/protocol/UdpCommandHead.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {
namespace {

std::string bodyOf(std::uint32_t value) { return quenor::ByteWriter().write(value).bytes(); }

/// What a device says that doesn't read, by the first bytes of it. After anything else nobody can tell where the next
/// bytes begin.
int hearRefusal(DeviceConnection& connection, std::string bytes) {
    constexpr std::size_t longest = 200;
    const std::size_t come = bytes.size();
    UdpCommandHead frame;
    if (frame.read(bytes) && frame.bodyLength <= longest && UdpCommandHead::length + frame.bodyLength > come) {
        bytes.resize(UdpCommandHead::length + frame.bodyLength);
        const int result = connection.receiveAll(std::span(bytes).subspan(come), Timeouts::answer);
        const int refusal = result == 0 ? refusalIn(bytes) : 0;
        if (refusal != 0) return refusal;
    }
    return connection.giveUp(Result::DamagedHead);
}

}  // namespace

int FileConnector::openBy(const std::function<int(Exchange)>& request) {
    return channel_.open(DataChannel::Kind::commands, [&] {
        const int result = request(channel_.here());
        if (result == 0) channel_.setLastCommand(channel_.writeBytes(652, {}), DataChannel::LastCommand::here);
        return result;
    });
}

int FileConnector::open(const char* fileName, Source source) {
    if (fileName == nullptr) return Result::NoSuchFile;
    FileOpen request;
    request.setName(fileName);
    if (std::string_view(request.getName()) != fileName)
        return Result::WrongLength;  // cut, it would be another recording's
    request.setSource(static_cast<std::uint8_t>(source));
    return openBy([&](Exchange exchange) { return exchange.send(651, request); });
}

int FileConnector::openByRecord(const RecordInfo& record, bool flag) {
    RecordInfo wanted = record;
    std::uint32_t begin = record.getRecordBeginTime(), end = record.getRecordEndTime();
    TimeStruct beginTime = record.getStructRecordBeginTime(), endTime = record.getStructRecordEndTime();
    syncTimeWithTimeStruct(begin, beginTime);
    syncTimeWithTimeStruct(end, endTime);
    wanted.setRecordBeginTime(begin);
    wanted.setRecordEndTime(end);
    wanted.setStructRecordBeginTime(beginTime);
    wanted.setStructRecordEndTime(endTime);
    RecordInfoList records;
    records.setRecordInfoList({wanted});
    const std::string body = createXmlString(records) + '\0';
    return openBy([&](Exchange exchange) { return exchange.sendBytes(719, body, flag ? 1 : 2); });
}

template <class... Numbers>
int FileConnector::askNumbers(int command, int answerCommand, Numbers&... numbers) {
    std::string answer;
    if (const int result = channel_.here().askBytes(command, {}, answerCommand, answer)) return result;
    quenor::ByteReader in(answer);
    std::tuple<Numbers...> read;
    const bool isWhole = std::apply([&](Numbers&... each) { return (in.read(each) && ...); }, read);
    if (!isWhole) return Result::DamagedCommandBody;  // newer devices may say more
    std::tie(numbers...) = read;
    return 0;
}

int FileConnector::sendValue(int command, std::uint32_t value) {
    return channel_.here().sendBytes(command, bodyOf(value));
}

int FileConnector::readBy(int command, char* buffer, unsigned size) {
    if (buffer == nullptr) return Result::InvalidParameter;
    std::string answer;
    if (const int result = channel_.here().askBytes(command, bodyOf(size), 655, answer)) return result;
    quenor::ByteReader in(answer);
    std::uint8_t isEnd = 0;
    std::uint32_t length = 0;
    if (!in.read(isEnd) || !in.read(length) || length != in.left() || length > size) return Result::DamagedCommandBody;
    answer.copy(buffer, length, answer.size() - length);  // the last piece may come along with the end
    return static_cast<int>(length);
}

int FileConnector::readEx(char* buffer, unsigned size) {
    if (buffer == nullptr) return Result::InvalidParameter;
    DeviceConnection& connection = *channel_.media();
    if (const int result = connection.tell(channel_.writeBytes(667, bodyOf(size)))) return result;
    char bytes[AVFrameInfoHead::Length];
    if (const int result = connection.receiveAll(bytes, Timeouts::answer)) return connection.giveUp(result);
    AVFrameInfoHead head;
    head.read(bytesOf(bytes, sizeof bytes));
    const auto length = static_cast<std::int32_t>(head.dataLength);
    if (length < 1) return static_cast<int>(length);
    if (head.dataLength > size) return hearRefusal(connection, {bytes, sizeof bytes});
    const int result = connection.receiveAll({buffer, head.dataLength}, Timeouts::answer);
    return result == 0 ? static_cast<int>(length) : connection.giveUp(result);
}

int FileConnector::seek(std::int64_t offset, std::uint8_t origin) {
    using Signed = std::numeric_limits<std::int32_t>;
    const bool fromBegin = origin == 0;
    const std::int64_t least = fromBegin ? 0 : Signed::min();
    const std::int64_t most = fromBegin ? std::numeric_limits<std::uint32_t>::max() : Signed::max();
    if (offset < least || offset > most) return Result::InvalidParameter;
    FileSeek request;
    request.setOffset(static_cast<std::uint32_t>(offset));
    request.setOrigin(origin);
    return channel_.here().send(656, request);
}

int FileConnector::sendData(const char* source, unsigned length) {
    if (source == nullptr) return Result::NullPointer;
    return channel_.here().sendBytes(654, quenor::ByteWriter().writeCounted({source, length}).bytes());
}

int FileConnector::ftell(std::int64_t& position) {
    std::uint32_t told = 0;
    const int result = askNumbers(665, 666, told);
    if (result == 0) position = told;
    return result;
}
int FileConnector::getLength(std::int64_t& length) {
    std::uint32_t told = 0;
    const int result = askNumbers(658, 659, told);
    if (result == 0) length = told;
    return result;
}

int FileConnector::queryRecord(VideoInfo& info) { return channel_.here().ask(701, 702, info); }

int FileConnector::queryValue2(std::uint32_t& seconds) {
    quenor::DateTime time;
    const int result = askNumbers(715, 716, time.year, time.month, time.day, time.hour, time.minute, time.second);
    if (result == 0) seconds = quenor::dateTimeToSeconds(time);
    return result;
}

int FileConnector::queryValue1(std::uint32_t& value) { return askNumbers(703, 704, value); }
int FileConnector::queryTriple(std::uint32_t& first, std::uint32_t& second, std::uint32_t& third) {
    return askNumbers(705, 706, first, second, third);
}
int FileConnector::queryLong1(std::uint64_t& value) { return askNumbers(661, 662, value); }
int FileConnector::queryLong2(std::uint64_t& value) { return askNumbers(717, 718, value); }

int FileConnector::locateTime(std::uint32_t seconds) {
    const quenor::DateTime time = quenor::secondsToDateTime(seconds);
    quenor::ByteWriter body;
    for (const std::uint16_t part : {time.year, time.month, time.day, time.hour, time.minute, time.second}) {
        body.write(part);
    }
    constexpr std::uint8_t flag = 0;
    return channel_.here().sendBytes(660, body.write(flag).bytes());
}

}  // namespace vexcore
