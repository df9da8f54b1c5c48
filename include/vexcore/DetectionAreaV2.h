#pragma once

#include <cstdint>
#include <string>

#include "platform/Export.h"

namespace quenor {
struct ByHand;
struct Form;
class XmlElement;
class XmlWriter;
}  // namespace quenor

namespace vexcore {

/// A grid of cells over the picture and a map of them, whose bytes only devices understand.
class VEXCORE_API DetectionAreaV2 {
public:
    std::int32_t getWidthCellNumber() const { return width_; }
    bool setWidthCellNumber(std::int32_t value) { return width_ = value, true; }
    std::int32_t getHighCellNumber() const { return height_; }
    bool setHighCellNumber(std::int32_t value) { return height_ = value, true; }

    /// Null when there is no map.
    const char* getData() const { return map_.empty() ? nullptr : map_.data(); }
    std::int32_t getDataLength() const { return static_cast<std::int32_t>(map_.size()); }
    /// 0, or -4 (NullPointer) and no change for a missing source or a negative length. The source may lie in this very
    /// map.
    int setData(const char* data, int length);
    bool operator==(const DetectionAreaV2& other) const;
    bool operator<(const DetectionAreaV2& other) const;

    static const quenor::Form form;

private:
    friend struct quenor::ByHand;
    void toXml(quenor::XmlWriter& out) const;
    bool fromXml(quenor::XmlElement element);

    std::int32_t width_ = 0;
    std::int32_t height_ = 0;
    std::string map_;
};

}  // namespace vexcore
