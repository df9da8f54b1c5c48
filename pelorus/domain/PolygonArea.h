#pragma once

#include <utility>
#include <vector>

#include "pelorus/domain/BaseDomain.h"

namespace pelorus {

/// A corner in a picture.
class QNPoint {
public:
    QNPoint() = default;
    QNPoint(float x, float y) : x_(x), y_(y) {}

    float getXval() const { return x_; }
    void setXval(float value) { x_ = value; }
    float getYval() const { return y_; }
    void setYval(float value) { y_ = value; }
    bool operator==(const QNPoint&) const = default;

private:
    float x_ = 0;
    float y_ = 0;
};

/// A closed region of a picture: its corners in order.
class PolygonArea : public BaseDomain {
public:
    const std::vector<QNPoint>& getVecPoints() const { return points_; }
    PolygonArea& setVecPoints(std::vector<QNPoint> points) { return points_ = std::move(points), *this; }
    void addPoint(float x, float y) { points_.emplace_back(x, y); }
    void addPoint(const QNPoint& point) { points_.push_back(QNPoint(point)); }
    void clear() { points_.clear(); }
    bool operator==(const PolygonArea&) const = default;

    /// Each corner is a child of the element itself.
    void toXml(quenor::XmlWriter& out) const;
    bool fromXml(quenor::XmlElement element);

    static const quenor::Form form;
    const quenor::Form& getForm() const override;

private:
    std::vector<QNPoint> points_;
};

}  // namespace pelorus
