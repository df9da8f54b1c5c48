#include "vexcore/media/AVPacketHead.h"

#include "base/text/Buffer.h"
#include "dictionary/engine/ByteFields.h"
#include "vexcore/Results.h"

namespace vexcore {

int AVPacketHead::write(quenor::Buffer& out) const {
    quenor::ByteWriter head;
    head.write(mark).write(version).write(reservedWord).write(packetNumber).write(channel).write(reservedValue);
    head.write(reservedBytes).write(streamFormat).write(length);
    return out.append(head.bytes().data(), static_cast<int>(Length)) ? 0 : Result::CannotMakePacket;
}

int AVPacketHead::read(Bytes bytes) {
    if (bytes.data() == nullptr) return Result::NullPointer;
    if (bytes.size() < Length) return Result::DamagedHead;
    quenor::ByteReader in({reinterpret_cast<const char*>(bytes.data()), Length});
    const bool whole = in.read(mark) && in.read(version) && in.read(reservedWord) && in.read(packetNumber) &&
                       in.read(channel) && in.read(reservedValue) && in.read(reservedBytes) && in.read(streamFormat) &&
                       in.read(length);
    return whole ? 0 : Result::DamagedHead;
}

int AVPacketHead::read(const quenor::Buffer& in) {
    static constexpr std::uint8_t None = 0;
    return read(in.getLength() == 0 ? Bytes(&None, 0)
                                    : bytesOf(in.getData(), static_cast<std::size_t>(in.getLength())));
}

}  // namespace vexcore
