#include <algorithm>
#include <tuple>

#include "base/text/Base64.h"
#include "base/text/Numbers.h"
#include "base/xml/XmlElement.h"
#include "base/xml/XmlWriter.h"
#include "vexcore/DetectionAreaV2.h"
#include "vexcore/PolygonArea.h"
#include "vexcore/Results.h"

namespace vexcore {

QNPoint::QNPoint(float x, float y) : X_(x), Y_(y) {}

void PolygonArea::addPoint(float x, float y) { VecPoints_.emplace_back(x, y); }
void PolygonArea::addPoint(const QNPoint& point) { VecPoints_.push_back(point); }
void PolygonArea::clear() { VecPoints_.clear(); }

int DetectionAreaV2::setData(const char* data, int length) {
    if (data == nullptr || length < 0) return Result::NullPointer;
    map_ = std::string(data, static_cast<std::size_t>(length));
    return 0;
}

bool DetectionAreaV2::operator==(const DetectionAreaV2& other) const {
    return width_ == other.width_ && height_ == other.height_ && map_ == other.map_;
}

bool DetectionAreaV2::operator<(const DetectionAreaV2& other) const {
    return std::tie(width_, height_, map_) < std::tie(other.width_, other.height_, other.map_);
}

void DetectionAreaV2::toXml(quenor::XmlWriter& out) const {
    out.attribute("WidthCellNumber", std::to_string(width_));
    out.attribute("HighCellNumber", std::to_string(height_));
    if (map_.empty()) return;
    const std::string text = quenor::base64Encode(map_);
    out.attribute("Data", text);
    out.attribute("DataLength", std::to_string(text.size()));
}

/// False for a map that can't be decoded: written back, it would erase the device's own.
bool DetectionAreaV2::fromXml(quenor::XmlElement element) {
    const auto number = [element](const char* name, std::int32_t absent) {
        const quenor::XmlAttribute attribute = element.attribute(name);
        return attribute ? quenor::leadingInt(attribute.value()) : absent;
    };
    width_ = number("WidthCellNumber", width_);
    height_ = number("HighCellNumber", height_);
    const quenor::XmlAttribute data = element.attribute("Data");
    if (!data || data.value().empty()) return true;
    const std::int32_t length = number("DataLength", 0);  // in characters of the text
    return length >= 0 && quenor::base64Decode(data.value().substr(0, static_cast<std::size_t>(length)), map_) == 0;
}

}  // namespace vexcore
