#include "vexcore/control/PelcoFrame.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <iterator>
#include <numeric>
#include <optional>

namespace vexcore::PelcoFrame {
namespace {

/// The two commands and the two data of a frame.
using Content = std::array<std::uint8_t, 4>;

struct Row {
    int operation;
    Content content;
    const char* places = "";  ///< in which of the four bytes each value stands
};

constexpr Row rows[] = {
    {0, {0x00, 0x00}},               // stop
    {1, {0x00, 0x08}, "3"},          // up, with a speed
    {2, {0x00, 0x10}, "3"},          // down
    {3, {0x00, 0x04}, "2"},          // left
    {4, {0x00, 0x02}, "2"},          // right
    {5, {0x00, 0x0C}, "23"},         // left and up
    {6, {0x00, 0x14}, "23"},         // left and down
    {7, {0x00, 0x0A}, "23"},         // right and up
    {8, {0x00, 0x12}, "23"},         // right and down
    {9, {0x00, 0x20}},               // zoom in
    {10, {0x00, 0x40}},              // zoom out
    {11, {0x00, 0x80}},              // focus far
    {12, {0x01, 0x00}},              // focus near
    {13, {0x02, 0x00}},              // iris open
    {14, {0x04, 0x00}},              // iris close
    {15, {0x00, 0x03}, "3"},         // preset: set
    {16, {0x00, 0x07}, "3"},         // go there
    {17, {0x00, 0x05}, "3"},         // remove
    {21, {0x00, 0x1B}, "3"},         // scan
    {22, {0x00, 0x11}, "3"},         // its begin
    {23, {0x00, 0x13}, "3"},         // its end
    {24, {0x00, 0x2B}},              // automatic focus
    {25, {0x00, 0x2D}},              // automatic iris
    {26, {0x00, 0x1F}, "3"},         // a learnt movement: begin
    {27, {0x00, 0x21}, "3"},         // end
    {28, {0x00, 0x23}, "3"},         // run
    {31, {0x00, 0x47}, "3"},         // tour: begin
    {32, {0x00, 0x49}, "023"},       // one point more
    {33, {0x00, 0x4B}, "3"},         // end
    {34, {0x00, 0x4F}, "3"},         // run
    {35, {0x00, 0x51}, "3"},         // stop
    {36, {0x00, 0x4D}, "3"},         // remove
    {37, {0x92, 0x00}, "123"},       // what it does when nobody turns it
    {38, {0x94, 0x00}, "1"},         // do that
    {45, {0x00, 0x23, 0x02}, "3"},   // a learnt movement: remove
    {64, {0x00, 0x07, 0x00, 0x5B}},  // turn all around
    {65, {0x00, 0x07, 0x00, 0x5A}},  // turn up and down
};

std::optional<Content> contentOf(int operation, std::initializer_list<int> values) {
    const auto row = std::ranges::find(rows, operation, &Row::operation);
    if (row == std::end(rows) || std::char_traits<char>::length(row->places) != values.size()) return {};
    Content content = row->content;
    const char* place = row->places;
    for (const int value : values) content[std::size_t(*place++ - '0')] = std::uint8_t(value);
    return content;
}

}  // namespace

std::string writeD(int address, int operation, std::initializer_list<int> values) {
    const auto content = contentOf(operation, values);
    if (!content) return {};
    std::string frame{'\xFF', char(address)};
    frame.append(content->begin(), content->end());
    return frame + char(std::accumulate(frame.begin() + 1, frame.end(), 0));
}

std::string writeP(int address, int operation, std::initializer_list<int> values) {
    const auto content = contentOf(operation, values);
    if (!content) return {};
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
