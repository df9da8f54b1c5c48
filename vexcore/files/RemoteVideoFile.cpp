#include "vexcore/RemoteVideoFile.h"

#include <functional>
#include <limits>
#include <span>
#include <string>

#include "base/time/DateTime.h"
#include "dictionary/engine/ByteFields.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/domain/TimeForms.h"
#include "vexcore/live/DataChannel.h"
#include "vexcore/live/Opened.h"
#include "vexcore/media/AVFrameInfoHead.h"
#include "vexcore/messages/FileOpen.h"
#include "vexcore/messages/FileSeek.h"
#include "vexcore/messages/FileTime.h"
#include "vexcore/messages/FileValue.h"
#include "vexcore/messages/RecordInfoList.h"
#include "vexcore/protocol/Timeouts.h"
#include "vexcore/protocol/UdpCommandHead.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {
namespace {

constexpr int notOpen = -503, noBuffer = -8;
constexpr int overTcp = 2;
enum Source { ofDevice = 1, ofFtpStore = 3 };

FileValue valueOf(std::uint32_t value) {
    FileValue record;
    record.setValue(value);
    return record;
}

std::string bodyOf(std::uint32_t value) { return quenor::ByteWriter().write(value).bytes(); }

template <class Use>
int withFile(const Opened<DataChannel>& file, Use use) {
    const auto channel = file.get();
    return channel ? use(*channel) : notOpen;
}

int askValue(const Opened<DataChannel>& file, int command, int answerCommand, std::int64_t& value) {
    return withFile(file, [&](DataChannel& channel) {
        FileValue answer;
        const int result = channel.here().ask(command, answerCommand, answer);
        if (result == 0) value = answer.getValue();
        return result;
    });
}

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
    return connection.giveUp(-231);
}

}  // namespace

struct RemoteVideoFile::State {
    DeviceInfoEx device;
    int protocol = overTcp;
    Opened<DataChannel> file;

    int open(const std::function<int(Exchange)>& request) {
        if (protocol != overTcp) return -217;
        file.close();
        const auto make = [this] { return std::make_shared<DataChannel>(device); };
        return file.open(make, [&](DataChannel& channel) {
            return channel.open(DataChannel::Kind::commands, [&] {
                const int result = request(channel.here());
                if (result == 0) channel.setLastCommand(channel.writeBytes(652, {}), DataChannel::LastCommand::here);
                return result;
            });
        });
    }

    int open(const char* fileName, Source source) {
        if (fileName == nullptr) return -101;
        FileOpen request;
        request.setName(fileName);
        if (std::string_view(request.getName()) != fileName) return -10;  // cut, it would be another recording's
        request.setSource(source);
        return open([&](Exchange exchange) { return exchange.send(651, request); });
    }
};

RemoteVideoFile::RemoteVideoFile() : state_(std::make_unique<State>()) {}
RemoteVideoFile::RemoteVideoFile(const DeviceInfo& device) : RemoteVideoFile() { state_->device = device; }
RemoteVideoFile::RemoteVideoFile(const DeviceInfoEx& device) : RemoteVideoFile() { state_->device = device; }
RemoteVideoFile::~RemoteVideoFile() { close(); }

void RemoteVideoFile::setDeviceInfo(const DeviceInfo& device) { state_->device = device; }
void RemoteVideoFile::setDeviceInfo(const DeviceInfoEx& device) { state_->device = device; }
void RemoteVideoFile::setTransferProtocol(int protocol) { state_->protocol = protocol; }

int RemoteVideoFile::open(const char* fileName) { return state_->open(fileName, ofDevice); }
int RemoteVideoFile::openFtpFile(const char* fileName) { return state_->open(fileName, ofFtpStore); }

int RemoteVideoFile::open(const RecordInfo& record, bool flag) {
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
    return state_->open([&](Exchange exchange) { return exchange.sendBytes(719, body, flag ? 1 : 2); });
}

int RemoteVideoFile::close() {
    state_->file.close();
    return 0;
}

int RemoteVideoFile::read(char* buffer, unsigned size) {
    return withFile(state_->file, [&](DataChannel& channel) {
        if (buffer == nullptr) return noBuffer;
        std::string answer;
        if (const int result = channel.here().askBytes(653, bodyOf(size), 655, answer)) return result;
        quenor::ByteReader in(answer);
        std::uint8_t isEnd = 0;
        std::uint32_t length = 0;
        if (!in.read(isEnd) || !in.read(length) || length != in.left() || length > size) return -404;
        answer.copy(buffer, length, answer.size() - length);  // the last piece may come along with the end
        return static_cast<int>(length);
    });
}

int RemoteVideoFile::readEx(char* buffer, unsigned size) {
    return withFile(state_->file, [&](DataChannel& channel) {
        if (buffer == nullptr) return noBuffer;
        DeviceConnection& connection = *channel.media();
        if (const int result = connection.tell(channel.writeBytes(667, bodyOf(size)))) return result;
        char bytes[AVFrameInfoHead::Length];
        if (const int result = connection.receiveAll(bytes, Timeouts::answer)) return connection.giveUp(result);
        AVFrameInfoHead head;
        head.read(bytesOf(bytes, sizeof bytes));
        const auto length = static_cast<std::int32_t>(head.dataLength);
        if (length < 1) return static_cast<int>(length);
        if (head.dataLength > size) return hearRefusal(connection, {bytes, sizeof bytes});
        const int result = connection.receiveAll({buffer, head.dataLength}, Timeouts::answer);
        return result == 0 ? static_cast<int>(length) : connection.giveUp(result);
    });
}

int RemoteVideoFile::seek(std::int64_t offset, unsigned char origin) {
    using Signed = std::numeric_limits<std::int32_t>;
    const bool fromBegin = origin == 0;
    const std::int64_t least = fromBegin ? 0 : Signed::min();
    const std::int64_t most = fromBegin ? std::numeric_limits<std::uint32_t>::max() : Signed::max();
    if (offset < least || offset > most) return state_->file.get() ? -8 : notOpen;
    FileSeek request;
    request.setOffset(static_cast<std::uint32_t>(offset));
    request.setOrigin(origin);
    return withFile(state_->file, [&](DataChannel& channel) { return channel.here().send(656, request); });
}

int RemoteVideoFile::ftell(std::int64_t& position) { return askValue(state_->file, 665, 666, position); }
int RemoteVideoFile::getLength(std::int64_t& length) const { return askValue(state_->file, 658, 659, length); }

int RemoteVideoFile::locateTime(unsigned long seconds) {
    const quenor::DateTime time = quenor::secondsToDateTime(static_cast<std::uint32_t>(seconds));
    FileTime request;
    request.setYear(time.year);
    request.setMonth(time.month);
    request.setDay(time.day);
    request.setHour(time.hour);
    request.setMinute(time.minute);
    request.setSecond(time.second);
    return withFile(state_->file, [&](DataChannel& channel) { return channel.here().send(660, request); });
}

int RemoteVideoFile::locateNextIFrame() {
    return withFile(state_->file, [](DataChannel& channel) { return channel.here().send(724); });
}
int RemoteVideoFile::locatePreIFrame() { return locatePreIFrame(0); }
int RemoteVideoFile::locatePreIFrame(unsigned long seconds) {
    const FileValue request = valueOf(static_cast<std::uint32_t>(seconds));
    return withFile(state_->file, [&](DataChannel& channel) { return channel.here().send(725, request); });
}

bool RemoteVideoFile::getFileEndFlag() const { return false; }

}  // namespace vexcore
