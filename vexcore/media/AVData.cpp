#include "vexcore/AVData.h"

#include "vexcore/EncoderType.h"

namespace vexcore {

AVData::AVData() : AVStreamDescription(EncoderType::NoEncoder) {}

AVData& AVData::operator=(const AVData& other) {
    AVStreamDescription::operator=(other);
    bytes_.borrow(other.bytes_.data(), other.bytes_.length());
    return *this;
}

bool AVData::setData(const char* bytes, int length) {
    if (bytes == nullptr || length < 0) return false;
    bytes_.borrow(bytes, static_cast<std::size_t>(length));
    return true;
}

bool AVData::copyData(const char* bytes, int length) {
    return length >= 0 && bytes_.copy(bytes, static_cast<std::size_t>(length));
}

}  // namespace vexcore
