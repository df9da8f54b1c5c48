#include "vexcore/QNAVFrameHead.h"

#include <algorithm>
#include <string_view>

#include "dictionary/engine/ByteFields.h"

namespace vexcore {

namespace {
constexpr std::string_view StartCode = "q~u!e@no%r";
}

const char* QNAVFrameHead::getStartCode() { return StartCode.data(); }

bool QNAVFrameHead::getFrameHead(char* buffer, int& length) const { return toByteFrameHead(buffer, length, length); }

bool QNAVFrameHead::toByteFrameHead(char* buffer, int capacity, int& length) const {
    if (buffer == nullptr || capacity < Length) return false;
    quenor::ByteWriter head;
    head.writeBytes(StartCode)
        .write(sequenceId_)
        .write(timeStamp_)
        .write(frameLength_)
        .write(bitRate_)
        .write(frameType_)
        .write(imageFormatId_)
        .write(videoSystem_)
        .write(streamFormat_)
        .write(esStreamType_)
        .write(encodeType_)
        .write(frameRate_)
        .write(timezone_)
        .write(daylightSavingTime_)
        .write(checkNum_);
    std::copy(head.bytes().begin(), head.bytes().end(), buffer);
    length = Length;
    return true;
}

bool QNAVFrameHead::parseFrameHead(const char* buffer, int length) {
    if (buffer == nullptr || length < Length) return false;
    const std::string_view bytes(buffer, Length);
    if (!bytes.starts_with(StartCode)) return false;
    quenor::ByteReader fields(bytes.substr(StartCode.size()));
    QNAVFrameHead head;
    if (!(fields.read(head.sequenceId_) && fields.read(head.timeStamp_) && fields.read(head.frameLength_) &&
          fields.read(head.bitRate_) && fields.read(head.frameType_) && fields.read(head.imageFormatId_) &&
          fields.read(head.videoSystem_) && fields.read(head.streamFormat_) && fields.read(head.esStreamType_) &&
          fields.read(head.encodeType_) && fields.read(head.frameRate_) && fields.read(head.timezone_) &&
          fields.read(head.daylightSavingTime_) && fields.read(head.checkNum_)))
        return false;
    *this = head;
    return true;
}

}  // namespace vexcore
