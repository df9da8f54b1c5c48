#include "pelorus/domain/DetectionAreaV2.h"

#include <utility>

#include "base/Results.h"
#include "base/text/Base64.h"
#include "pelorus/domain/Attribute.h"

namespace pelorus {

int DetectionAreaV2::setData(const char* data, int length) {
    if (data == nullptr || length < 0) return quenor::Result::NullPointer;
    map_ = std::string(data, static_cast<std::size_t>(length));
    return 0;
}

bool DetectionAreaV2::operator==(const DetectionAreaV2& other) const {
    return width_ == other.width_ && height_ == other.height_ && map_.value_or("") == other.map_.value_or("");
}

void DetectionAreaV2::toXml(quenor::XmlWriter& out) const {
    out.attribute("WidthCellNumber", std::to_string(width_));
    out.attribute("HighCellNumber", std::to_string(height_));
    out.attribute("DataLength", std::to_string(getDataLength()));
    if (map_) out.attribute("Data", quenor::base64Encode(*map_));
}

bool DetectionAreaV2::fromXml(quenor::XmlElement element) {
    width_ = intAttribute(element, "WidthCellNumber");
    height_ = intAttribute(element, "HighCellNumber");
    const std::int64_t length = intAttribute(element, "DataLength");
    const std::string text = textAttribute(element, "Data");
    if (text.empty()) return true;
    std::string bytes;
    // The length only tells whether there is a map, and roughly how much of one a device may send.
    if (length != 0 && quenor::base64Decode(text, bytes) != 0) return false;
    if (length != 0 && static_cast<std::int64_t>(bytes.size()) > length + 1024) return false;
    map_ = std::move(bytes);
    return true;
}

}  // namespace pelorus
