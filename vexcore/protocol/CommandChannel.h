#pragma once

#include <functional>
#include <string>

namespace vexcore {

/// What follows on an answer.
struct NextStep {
    bool isLast = true;     ///< no more answers are awaited
    std::string command{};  ///< to send; none when empty
    bool isBroken = false;  ///< more may come that nobody wants, so the connection is of no use
};

/// Carries commands to a device and its answers back; vexcore/session has the one for connections.
class CommandChannel {
public:
    using AnswerTaker = std::function<NextStep(std::string answer)>;

    virtual ~CommandChannel() = default;

    /// Sends a command and gives each answer to `take`, all without the 24 bytes before them. 0 or an error code. An
    /// answer that comes too late serves nobody.
    virtual int exchange(const std::string& command, const AnswerTaker& take, int timeoutMs) = 0;
};

}  // namespace vexcore
