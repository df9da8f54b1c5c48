#include "vexcore/AVFrameData.h"

#include <algorithm>

namespace vexcore {

AVFrameData::AVFrameData() : AVDescription(0) {}

AVFrameData& AVFrameData::operator=(const AVFrameData& other) {
    AVDescription::operator=(other);
    bytes_.borrow(other.bytes_.data(), other.bytes_.length());
    return *this;
}

bool AVFrameData::setData(const char* bytes, int length) {
    return length >= 0 && bytes_.copy(bytes, static_cast<std::size_t>(length));
}

void AVFrameData::setDataEx(const char* bytes, int length) {
    bytes_.borrow(bytes, static_cast<std::size_t>(std::max(length, 0)));
}

}  // namespace vexcore
