#include "vexcore/PTZTourEx.h"

namespace vexcore {

void PTZTourEx::getTourPointVec(std::vector<PTZTourPoint>& points) const { points = TourPointVec_; }
void PTZTourEx::addTourPoint(const PTZTourPoint& point) { TourPointVec_.push_back(point); }

}  // namespace vexcore
