#pragma once

#include <cstdint>
#include <map>

#include "platform/Export.h"

namespace quenor {
struct ByHand;
struct Form;
class XmlElement;
class XmlWriter;
}  // namespace quenor

namespace vexcore {

/// How many regions of a picture can be encoded better than the rest.
class VEXCORE_API ROIAbility {
public:
    std::int32_t getROIMaxNum() const { return number_; }
    bool setROIMaxNum(std::int32_t value) { return number_ = value, true; }
    std::int32_t getROIMaxScale() const { return scale_; }
    bool setROIMaxScale(std::int32_t value) { return scale_ = value, true; }
    std::int32_t getROIMaxLevel() const { return level_; }
    bool setROIMaxLevel(std::int32_t value) { return level_ = value, true; }
    /// Each level with the value that its quantiser gets.
    const std::map<int, int>& getLevelQPMap() const { return quantisers_; }
    void setLevelQPMap(const std::map<int, int>& levels) { quantisers_ = levels; }
    bool operator==(const ROIAbility& other) const = default;

    static const quenor::Form form;

private:
    friend struct quenor::ByHand;
    void toXml(quenor::XmlWriter& out) const;
    bool fromXml(quenor::XmlElement element);

    std::int32_t number_ = -1;
    std::int32_t scale_ = -1;
    std::int32_t level_ = -1;
    std::map<int, int> quantisers_;
};

}  // namespace vexcore
