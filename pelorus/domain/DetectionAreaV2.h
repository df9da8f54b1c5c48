#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "pelorus/domain/BaseDomain.h"

namespace pelorus {

/// A grid of cells over the picture and a map of them, whose bytes only devices understand.
class DetectionAreaV2 : public BaseDomain {
public:
    std::int32_t getWidthCellNumber() const { return width_; }
    DetectionAreaV2& setWidthCellNumber(std::int32_t value) { return width_ = value, *this; }
    std::int32_t getHighCellNumber() const { return height_; }
    DetectionAreaV2& setHighCellNumber(std::int32_t value) { return height_ = value, *this; }

    /// Null when no map was set; a map of no bytes is another thing and travels differently.
    const char* getData() const { return map_ ? map_->data() : nullptr; }
    std::int32_t getDataLength() const { return map_ ? static_cast<std::int32_t>(map_->size()) : 0; }
    /// 0, or -4 and no change for a missing source or a negative length. The source may lie in this very map.
    int setData(const char* data, int length);
    bool operator==(const DetectionAreaV2& other) const;

    void toXml(quenor::XmlWriter& out) const;
    /// False for a map that can't be decoded: written back, it would erase the device's own.
    bool fromXml(quenor::XmlElement element);

    static const quenor::Form form;
    const quenor::Form& getForm() const override;

private:
    std::int32_t width_ = 0;
    std::int32_t height_ = 0;
    std::optional<std::string> map_;
};

}  // namespace pelorus
