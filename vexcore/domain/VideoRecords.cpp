#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "vexcore/AreaParamV2.h"
#include "vexcore/ImageFormat.h"
#include "vexcore/RGBColor.h"
#include "vexcore/VideoSystem.h"

namespace vexcore {
namespace {

struct PictureSize {
    int width, height, format;
};

constexpr PictureSize pictureSizes[] = {
    {704, 576, 1},  {704, 480, 1},  {352, 288, 4},    {352, 240, 4},    {176, 144, 5},
    {240, 160, 5},  {1280, 960, 6}, {320, 240, 7},    {1280, 720, 8},   {320, 160, 9},
    {640, 368, 10}, {640, 480, 11}, {1600, 1200, 12}, {1920, 1080, 13}, {640, 360, 14},
};

/// By their numbers; 0 and 3 have none.
constexpr const char* formatNames[] = {
    nullptr,
    "D1",
    "D1",
    nullptr,
    "CIF",
    "QCIF",
    "SXGA(1280*960)",
    "QVGA(320*240)",
    "1280*720",
    "320*160",
    "640*360",
    "VGA(640*480)",
    "UXGA(1600*1200)",
    "1080P(1920*1080)",
    "640*360",
};

bool isNear(double a, double b) { return std::abs(a - b) < 1e-6; }

}  // namespace

int VideoSystem::getVideoSystem(int width, int height) {
    const std::pair size(width, height);
    if (size == std::pair(704, 576) || size == std::pair(352, 288) || size == std::pair(176, 144)) return 1;
    if (size == std::pair(704, 480) || size == std::pair(352, 240) || size == std::pair(240, 160)) return 0;
    return 2;
}

int ImageFormat::getImageFormat(int width, int height) {
    const auto* found = std::ranges::find_if(
        pictureSizes, [&](const PictureSize& size) { return size.width == width && size.height == height; });
    return found == std::end(pictureSizes) ? 0 : found->format;
}

bool ImageFormat::getImageFormatName(int id, char* name) {
    if (!name || id < 0 || id >= static_cast<int>(std::size(formatNames)) || !formatNames[id]) return false;
    std::strcpy(name, formatNames[id]);
    return true;
}

void RGBColor::setRGBColor(int red, int green, int blue) {
    Red_ = red;
    Green_ = green;
    Blue_ = blue;
}

void RGBColor::getRGBColor(int& red, int& green, int& blue) const {
    red = Red_;
    green = Green_;
    blue = Blue_;
}

bool AreaParamV2::operator==(const AreaParamV2& other) const {
    return isNear(TopX_, other.TopX_) && isNear(TopY_, other.TopY_) && isNear(Width_, other.Width_) &&
           isNear(Height_, other.Height_);
}

}  // namespace vexcore
