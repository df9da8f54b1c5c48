#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "base/net/StreamTransfer.h"
#include "vexcore/protocol/CommandChannel.h"

namespace vexcore {

struct UdpCommandHead;

/// One connection to a device, as long as it lasts. Commands go out behind their 24 bytes, and of what comes the
/// answers are told from late ones. One thread uses it at a time, another one may interrupt the transfer.
class CommandLink : public CommandChannel {
public:
    /// The session id is asked for as each command is sent.
    CommandLink(quenor::IPVersion version, std::function<std::uint16_t()> sessionId);

    quenor::StreamTransfer& transfer() { return transfer_; }
    /// Whether only short answers are taken.
    void setBrief(bool on);

    /// Asks how the device wants to be talked to, and begins TLS if it says so. Result::OtherCommand from an old
    /// device, which knows no such question and needs another connection now.
    int negotiate(const std::string& deviceId);

    int exchange(const std::string& command, const AnswerTaker& take, int timeoutMs) override;
    // Its two halves.
    int send(std::string_view command, std::string_view behind = {});
    int takeAnswers(const AnswerTaker& take, int timeoutMs);
    /// Whether the device's answers say what they answer. One to a command that asked for none harms nobody then.
    bool hasNumberedAnswers() const { return numbers_ == Numbers::repeated; }
    /// Nothing has arrived that nobody asked for, the end of the connection among it, and nothing will. Some late
    /// answers are passed over.
    bool isClean();
    /// The device hasn't been heard for a while, though the system asks. It may have lost its power, and have forgotten
    /// the connection by the time that it's back.
    bool isForsaken();

    /// A command that the device sends in between. Without a time-out, one that is long once it's unpacked is left for
    /// the next call, so that whoever serves many can have another thread do that.
    int hear(std::string& command, int timeoutMs);
    /// Whether such a long one waits, or the first part of one.
    bool hasLongPart() const { return !packed_.empty() || transfer_.hasLongPart(); }
    /// The bytes of a command that answers the one heard last.
    std::string writeReply(const std::string& command) const;

    /// In the head of the last answer.
    std::uint16_t getAnsweredSessionId() const { return answeredSessionId_; }

private:
    /// Far from where a device begins that counts by itself.
    static constexpr std::uint32_t firstSequence = 1000;

    int receive(UdpCommandHead& head, std::string& command, int timeoutMs);
    int receiveAnswer(std::uint32_t first, std::string& answer, int timeoutMs);
    bool isLate(std::uint32_t first, std::uint32_t answered);
    /// Whether that is the number of a command, from the first one on.
    bool repeats(std::uint32_t first, std::uint32_t answered) const { return answered - first <= sequence_ - first; }

    quenor::StreamTransfer transfer_;
    const std::function<std::uint16_t()> sessionId_;
    std::uint32_t sequence_ = firstSequence;
    std::uint32_t heardSequence_ = 0;  // the receiving thread's
    enum class Numbers { unknown, repeated, ownCount } numbers_ = Numbers::unknown;
    std::uint16_t answeredSessionId_ = 0;
    std::string packed_;  // a long command that was left for the next call
    bool isSpoilt_ = false;
    bool isBrief_ = false;
};

}  // namespace vexcore
