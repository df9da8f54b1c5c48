#include "vexcore/control/PelcoFrame.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <iterator>
#include <numeric>
#include <optional>

#include "vexcore/domain/PTZOperation.h"

namespace vexcore::PelcoFrame {
namespace {

/// The two commands and the two data of a frame.
using Content = std::array<std::uint8_t, 4>;

/// An operation and its frame, as PTZOperation reads it.
struct Row {
    int operation;
    Content content;
    const char* places = "";  ///< in which of the four bytes each value stands; "-" in none
};

constexpr Row rows[] = {
    {PTZOperation::stop, {0x00, 0x00}},
    {PTZOperation::rotateUp, {0x00, 0x08}, "3"},
    {PTZOperation::rotateDown, {0x00, 0x10}, "3"},
    {PTZOperation::rotateLeft, {0x00, 0x04}, "2"},
    {PTZOperation::rotateRight, {0x00, 0x02}, "2"},
    {PTZOperation::rotateLeftUp, {0x00, 0x0C}, "23"},
    {PTZOperation::rotateLeftDown, {0x00, 0x14}, "23"},
    {PTZOperation::rotateRightUp, {0x00, 0x0A}, "23"},
    {PTZOperation::rotateRightDown, {0x00, 0x12}, "23"},
    {PTZOperation::zoomIn, {0x00, 0x20}},
    {PTZOperation::zoomOut, {0x00, 0x40}},
    {PTZOperation::focusFar, {0x00, 0x80}},
    {PTZOperation::focusNear, {0x01, 0x00}},
    {PTZOperation::irisIncrease, {0x02, 0x00}},
    {PTZOperation::irisDecrease, {0x04, 0x00}},
    {PTZOperation::presetSet, {0x00, 0x03}, "3"},
    {PTZOperation::presetInvoke, {0x00, 0x07}, "3"},
    {PTZOperation::presetRemove, {0x00, 0x05}, "3"},
    {PTZOperation::scan, {0x00, 0x1B}, "3"},
    {PTZOperation::scanSetStartPoint, {0x00, 0x11}, "3"},
    {PTZOperation::scanSetStopPoint, {0x00, 0x13}, "3"},
    {PTZOperation::runAutoFocus, {0x00, 0x2B}},
    {PTZOperation::runAutoIris, {0x00, 0x2D}},
    {PTZOperation::setAutoStudyStartPoint, {0x00, 0x1F}, "3"},
    {PTZOperation::setAutoStudyEndPoint, {0x00, 0x21}, "3"},
    {PTZOperation::runAutoStudy, {0x00, 0x23}, "3"},
    {PTZOperation::setTourStartPoint, {0x00, 0x47}, "3"},
    {PTZOperation::addTourPoint, {0x00, 0x49}, "023"},
    {PTZOperation::setTourEndPoint, {0x00, 0x4B}, "3"},
    {PTZOperation::runTour, {0x00, 0x4F}, "3"},
    {PTZOperation::stopTour, {0x00, 0x51}, "3"},
    {PTZOperation::deleteTour, {0x00, 0x4D}, "3"},
    {PTZOperation::setKeeper, {0x92, 0x00}, "123"},
    {PTZOperation::runKeeper, {0x94, 0x00}, "1"},
    {PTZOperation::autoStudyRemove, {0x00, 0x23, 0x02}, "3"},
    {PTZOperation::rotateHorizontalScan, {0x00, 0x07, 0x00, 0x5B}},
    {PTZOperation::rotatePerpendicularScan, {0x00, 0x07, 0x00, 0x5A}, "-"},
};

/// Cut to a byte, it would be another unit's address or another preset.
bool fits(int value) { return value == std::uint8_t(value); }

std::optional<Content> contentOf(int operation, std::initializer_list<int> values) {
    const auto row = std::ranges::find(rows, operation, &Row::operation);
    if (row == std::end(rows) || std::char_traits<char>::length(row->places) != values.size()) return {};
    if (!std::ranges::all_of(values, fits)) return {};
    Content content = row->content;
    const char* place = row->places;
    for (const int value : values) {
        if (*place != '-') content[std::size_t(*place - '0')] = std::uint8_t(value);
        ++place;
    }
    return content;
}

}  // namespace

std::string writeD(int address, int operation, std::initializer_list<int> values) {
    const auto content = contentOf(operation, values);
    if (!content || !fits(address)) return {};
    std::string frame{'\xFF', char(address)};
    frame.append(content->begin(), content->end());
    return frame + char(std::accumulate(frame.begin() + 1, frame.end(), 0));
}

std::string writeP(int address, int operation, std::initializer_list<int> values) {
    const auto content = contentOf(operation, values);
    if (!content || !fits(address - 1)) return {};
    auto [first, second, pan, tilt] = *content;
    const bool isMovement = (second & 1) == 0 && first < 8;  // others have the same numbers in both
    if (isMovement) {
        first = std::uint8_t(first << 1 | second >> 7);
        second &= 0x7F;
    }
    std::string frame{'\xA0', char(address - 1), char(first), char(second), char(pan), char(tilt), '\xAF'};
    return frame +
           std::accumulate(frame.begin(), frame.end(), '\0', [](char sum, char byte) { return char(sum ^ byte); });
}

}  // namespace vexcore::PelcoFrame
