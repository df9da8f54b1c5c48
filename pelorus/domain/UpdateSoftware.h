#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <utility>

#include "pelorus/domain/BaseDomain.h"

namespace pelorus {

/// A software update and how far it is.
class UpdateSoftware : public BaseDomain {
public:
    const std::string& getFilePath() const { return filePath_; }
    UpdateSoftware& setFilePath(std::string value) { return filePath_ = std::move(value), *this; }
    std::int32_t getPercent() const { return percent_; }
    UpdateSoftware& setPercent(std::int32_t value) { return percent_ = std::clamp(value, 0, 100), *this; }
    std::int32_t getStatus() const { return status_; }
    UpdateSoftware& setStatus(std::int32_t value) { return status_ = value, *this; }
    /// 1 to 4; anything else is kept as 0.
    std::int32_t getFlag() const { return flag_; }
    UpdateSoftware& setFlag(std::int32_t value) { return flag_ = value >= 1 && value <= 4 ? value : 0, *this; }
    bool operator==(const UpdateSoftware&) const = default;

    void toXml(quenor::XmlWriter& out) const;
    bool fromXml(quenor::XmlElement element);

    static const quenor::Form form;
    const quenor::Form& getForm() const override;

private:
    std::string filePath_;
    std::int32_t percent_ = 0;
    std::int32_t status_ = 0;
    std::int32_t flag_ = 0;
};

}  // namespace pelorus
