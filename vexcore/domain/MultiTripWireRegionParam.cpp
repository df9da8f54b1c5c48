#include "vexcore/MultiTripWireRegionParam.h"

namespace vexcore {
namespace {

/// A device may have sent another number of lines than two.
const LineCross& lineAt(const std::vector<LineCross>& lines, std::size_t index) {
    static const LineCross none;
    return index < lines.size() ? lines[index] : none;
}

bool setLineAt(std::vector<LineCross>& lines, std::size_t index, const LineCross& line) {
    const LineCross copy = line;  // it may be one of them
    lines.resize(2);
    lines[index] = copy;
    return true;
}

}  // namespace

MultiTripWireRegionParam::MultiTripWireRegionParam() : TripWireLines_(2) {}

const LineCross& MultiTripWireRegionParam::getTripWireLine1() const { return lineAt(TripWireLines_, 0); }
const LineCross& MultiTripWireRegionParam::getTripWireLine2() const { return lineAt(TripWireLines_, 1); }

bool MultiTripWireRegionParam::setTripWireLine1(const LineCross& line) { return setLineAt(TripWireLines_, 0, line); }
bool MultiTripWireRegionParam::setTripWireLine2(const LineCross& line) { return setLineAt(TripWireLines_, 1, line); }

}  // namespace vexcore
