#pragma once

#include "pelorus/domain/BaseDomain.h"

namespace pelorus {

/// A line in a picture, with a direction.
class LineCross : public BaseDomain {
public:
    float getLineCrossStartX() const { return startX_; }
    LineCross& setLineCrossStartX(float value) { return startX_ = value, *this; }
    float getLineCrossStartY() const { return startY_; }
    LineCross& setLineCrossStartY(float value) { return startY_ = value, *this; }
    float getLineCrossEndX() const { return endX_; }
    LineCross& setLineCrossEndX(float value) { return endX_ = value, *this; }
    float getLineCrossEndY() const { return endY_; }
    LineCross& setLineCrossEndY(float value) { return endY_ = value, *this; }
    bool operator==(const LineCross&) const = default;

    /// Whole coordinates travel without decimals, for devices that know no others.
    void toXml(quenor::XmlWriter& out) const;
    bool fromXml(quenor::XmlElement element);

    static const quenor::Form form;
    const quenor::Form& getForm() const override;

private:
    float startX_ = 0;
    float startY_ = 0;
    float endX_ = 0;
    float endY_ = 0;
};

}  // namespace pelorus
