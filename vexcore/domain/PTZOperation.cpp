#include "vexcore/domain/PTZOperation.h"

#include <algorithm>
#include <numeric>
#include <span>
#include <vector>

#include "base/text/Numbers.h"
#include "base/text/Strings.h"

namespace vexcore {
namespace {

// A Pelco-D frame: FF, the address, two bytes of command, two of data, and the sum of all from the address on.
enum Position { start, address, command1, command2, data1, data2, sum, frameLength };

/// What a command byte means, and which bytes of the frame are its arguments.
struct Command {
    int byte;
    PTZOperation::Code operation;
    std::array<Position, 3> arguments;  // start is none
};

constexpr Command commandsOfByte1[] = {{0x92, PTZOperation::setKeeper, {command2, data1, data2}},
                                       {0x94, PTZOperation::runKeeper, {command2}}};

/// The lens commands of byte 1, in a frame that holds nothing else.
constexpr Command lensCommands[] = {{0x01, PTZOperation::focusNear, {}},
                                    {0x02, PTZOperation::irisIncrease, {}},
                                    {0x04, PTZOperation::irisDecrease, {}}};

constexpr Command commandsOfByte2[] = {
    {0x00, PTZOperation::stop, {}},
    {0x02, PTZOperation::rotateRight, {data1}},
    {0x62, PTZOperation::rotateRight, {data1}},
    {0x04, PTZOperation::rotateLeft, {data1}},
    {0x64, PTZOperation::rotateLeft, {data1}},
    {0x08, PTZOperation::rotateUp, {data2}},
    {0x68, PTZOperation::rotateUp, {data2}},
    {0x10, PTZOperation::rotateDown, {data2}},
    {0x70, PTZOperation::rotateDown, {data2}},
    {0x0A, PTZOperation::rotateRightUp, {data1, data2}},
    {0x6A, PTZOperation::rotateRightUp, {data1, data2}},
    {0x0C, PTZOperation::rotateLeftUp, {data1, data2}},
    {0x6C, PTZOperation::rotateLeftUp, {data1, data2}},
    {0x12, PTZOperation::rotateRightDown, {data1, data2}},
    {0x72, PTZOperation::rotateRightDown, {data1, data2}},
    {0x14, PTZOperation::rotateLeftDown, {data1, data2}},
    {0x74, PTZOperation::rotateLeftDown, {data1, data2}},
    {0x20, PTZOperation::zoomIn, {}},
    {0x40, PTZOperation::zoomOut, {}},
    {0x80, PTZOperation::focusFar, {}},
    {0x03, PTZOperation::presetSet, {data2}},
    {0x05, PTZOperation::presetRemove, {data2}},
    {0x07, PTZOperation::presetInvoke, {data2}},
    {0x11, PTZOperation::scanSetStartPoint, {data2}},
    {0x13, PTZOperation::scanSetStopPoint, {data2}},
    {0x1B, PTZOperation::scan, {data2}},
    {0x1F, PTZOperation::setAutoStudyStartPoint, {data2}},
    {0x21, PTZOperation::setAutoStudyEndPoint, {data2}},
    {0x23, PTZOperation::runAutoStudy, {data2}},
    {0x2B, PTZOperation::runAutoFocus, {}},
    {0x2D, PTZOperation::runAutoIris, {}},
    {0x47, PTZOperation::setTourStartPoint, {data2}},
    {0x49, PTZOperation::addTourPoint, {command1, data1, data2}},
    {0x4B, PTZOperation::setTourEndPoint, {data2}},
    {0x4D, PTZOperation::deleteTour, {data2}},
    {0x4F, PTZOperation::runTour, {data2}},
    {0x51, PTZOperation::stopTour, {data2}},
    {0x67, PTZOperation::runAutoStudy, {data2}},
};

const Command* find(std::span<const Command> commands, int byte) {
    const auto found = std::ranges::find(commands, byte, &Command::byte);
    return found == commands.end() ? nullptr : &*found;
}

}  // namespace

std::string PTZOperation::toText() const {
    std::string text = '(' + std::to_string(operation_);
    for (const int arg : args_) {
        if (arg == -1) break;
        text += ',' + std::to_string(arg);
    }
    return text + ')';
}

bool PTZOperation::parseText(std::string_view text) {
    const std::size_t open = text.find('('), close = text.find(')');
    if (open == text.npos || close == text.npos || close < open) return false;
    std::vector<std::string> pieces;
    quenor::splitString(text.substr(open + 1, close - open - 1), pieces, ",");
    if (pieces.empty() || pieces.size() > count + 1) return false;
    operation_ = quenor::leadingInt(pieces[0]);
    for (std::size_t i = 1; i < pieces.size(); ++i) setArg(static_cast<int>(i), quenor::leadingInt(pieces[i]));
    return true;
}

bool PTZOperation::decodePelcoD(const char* frame, int length) {
    if (length != frameLength) return false;
    std::array<int, frameLength> bytes{};
    std::transform(frame, frame + length, bytes.begin(), [](char byte) { return static_cast<unsigned char>(byte); });
    if (bytes[start] != 0xFF || std::accumulate(&bytes[address], &bytes[sum], 0) % 256 != bytes[sum]) return false;
    address_ = bytes[address];

    const bool isLens = bytes[command2] == 0 && bytes[data1] == 0 && bytes[data2] == 0;
    const Command* command = find(commandsOfByte1, bytes[command1]);
    if (!command && isLens) command = find(lensCommands, bytes[command1]);
    if (!command) command = find(commandsOfByte2, bytes[command2]);
    if (!command || (command->byte == 0x23 && bytes[data1] != 0 && bytes[data1] != 2)) return false;
    Code operation = command->operation;
    if (command->byte == 0x07 && bytes[data2] == 0x5A)
        operation = rotatePerpendicularScan;  // calls of presets 90 and 91 mean scans
    if (command->byte == 0x07 && bytes[data2] == 0x5B) operation = rotateHorizontalScan;
    if (command->byte == 0x23 && bytes[data1] == 2) operation = autoStudyRemove;
    operation_ = operation;
    int index = 0;
    for (const Position position : command->arguments) {
        if (position != start) setArg(++index, bytes[position]);
    }
    return true;
}

}  // namespace vexcore
