#include "pelorus/domain/LineCross.h"

#include <cmath>
#include <string>

#include "pelorus/domain/Attribute.h"

namespace pelorus {
namespace {

std::string textOf(float coordinate) {
    const std::string text = quenor::decimalText(coordinate);
    return std::trunc(coordinate) == coordinate ? text.substr(0, text.find('.')) : text;
}

}  // namespace

void LineCross::toXml(quenor::XmlWriter& out) const {
    out.attribute("LineCrossStartX", textOf(startX_));
    out.attribute("LineCrossStartY", textOf(startY_));
    out.attribute("LineCrossEndX", textOf(endX_));
    out.attribute("LineCrossEndY", textOf(endY_));
}

bool LineCross::fromXml(quenor::XmlElement element) {
    startX_ = floatAttribute(element, "LineCrossStartX");
    startY_ = floatAttribute(element, "LineCrossStartY");
    endX_ = floatAttribute(element, "LineCrossEndX");
    endY_ = floatAttribute(element, "LineCrossEndY");
    return true;
}

}  // namespace pelorus
