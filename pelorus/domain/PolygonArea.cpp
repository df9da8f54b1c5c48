#include "pelorus/domain/PolygonArea.h"

#include "pelorus/domain/Attribute.h"

namespace pelorus {

void PolygonArea::toXml(quenor::XmlWriter& out) const {
    for (const QNPoint& point : points_) {
        out.open("QNPoint");
        out.attribute("Xval", quenor::decimalText(point.getXval()));
        out.attribute("Yval", quenor::decimalText(point.getYval()));
        out.close();
    }
}

bool PolygonArea::fromXml(quenor::XmlElement element) {
    points_.clear();
    for (quenor::XmlElement child = element.firstChild(); child; child = child.next()) {
        addPoint(floatAttribute(child, "Xval"), floatAttribute(child, "Yval"));
    }
    return true;
}

}  // namespace pelorus
