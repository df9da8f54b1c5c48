#include "pelorus/messages/RGBColor.h"

namespace pelorus {

void RGBColor::setRGB(std::int32_t red, std::int32_t green, std::int32_t blue) {
    R_ = red;
    G_ = green;
    B_ = blue;
}

void RGBColor::getRGB(std::int32_t& red, std::int32_t& green, std::int32_t& blue) const {
    red = R_;
    green = G_;
    blue = B_;
}

}  // namespace pelorus
