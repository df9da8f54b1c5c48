#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vexcore {

/// Command 5, by which a device answers whatever has no answer of its own.
struct ResponseCommand {
    static constexpr int commandId = 5;

    std::int32_t command = 0;  ///< that it answers
    std::int32_t state = 0;    ///< -1: refused
    std::int32_t code = 0;     ///< the device's reason

    /// 0, or Result::OtherCommand for another command, Result::DamagedCommandHead and Result::DamagedCommandBody for
    /// one of a wrong length.
    int read(std::string_view bytes);

    /// Its body, to acknowledge a piece of an answer.
    std::string write() const;

    /// What it means for whoever sent a command: 0, the device's code, or Result::UnexpectedResponse when it answers
    /// another command or refuses without a reason of ours.
    int resultOf(int sentCommand) const;
};

/// The result for the reason by which a device refuses a command. Codes are negative; any other number would pass for a
/// success or a length, so it becomes Result::UnexpectedResponse, and only a trace tells it.
int resultOfRefusal(int command, std::int32_t reason);

}  // namespace vexcore
