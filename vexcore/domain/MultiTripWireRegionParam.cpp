#include "vexcore/MultiTripWireRegionParam.h"

namespace vexcore {
namespace {

bool setLine(LineCross& to, const LineCross& line) {
    to = line;
    return true;
}

}  // namespace

const LineCross& MultiTripWireRegionParam::getTripWireLine1() const { return TripWireLines_[0]; }
const LineCross& MultiTripWireRegionParam::getTripWireLine2() const { return TripWireLines_[1]; }

bool MultiTripWireRegionParam::setTripWireLine1(const LineCross& line) { return setLine(TripWireLines_[0], line); }
bool MultiTripWireRegionParam::setTripWireLine2(const LineCross& line) { return setLine(TripWireLines_[1], line); }

}  // namespace vexcore
