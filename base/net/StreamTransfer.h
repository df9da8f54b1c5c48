#pragma once

#include <cstddef>
#include <optional>

#include "base/net/ITransfer.h"

namespace quenor {

/// Where a command ends: each begins with a head of one length, which tells how many bytes follow it.
struct Framing {
    std::size_t headLength;
    /// Gets exactly the head. Nothing when that is none, or when it announces more than such a command may have.
    std::optional<std::size_t> (*bodyLength)(std::string_view head);
    /// The result for what bodyLength refuses.
    int refusal;
};

/// Commands over a connection. One that comes in pieces is put together, over several calls if need be. Once the bytes
/// on the connection can't be told apart any more, it closes: a command was sent in part, or something came that is
/// none.
class StreamTransfer : public ITransfer {
public:
    StreamTransfer(IPVersion version, Framing framing) : ITransfer(version, SocketType::stream), framing_(framing) {}

    int open() override;
    int sendCommand(std::string_view packet, const Endpoint& to, int timeoutMs) override;
    /// The time-out is for the head and for each 64 KB of the body, which as a whole has what it takes at 16 KB/s
    /// besides. Without a time-out a call takes no more than 64 KB of it, so that whoever serves many can do so.
    int receiveCommand(std::string& packet, int timeoutMs, Endpoint& from) override;
    /// For a peer that hasn't shown yet that it is what it says: commands of more than 64 KB are refused, and one
    /// time-out is for the whole.
    void setBrief(bool on) { isBrief_ = on; }
    static constexpr std::size_t longestBrief = 1 << 16;
    // What of a command that isn't whole yet has come; for the receiving thread, after a receiveCommand().
    bool hasPart() const { return !received_.empty(); }
    bool hasLongPart() const { return received_.size() >= framing_.headLength + longestBrief; }
    /// Where bare bytes follow the last command: as many as have come, first those that came along with it. Counts as
    /// QNSocket does.
    int receiveBytes(char* data, int size, int timeoutMs);

private:
    int receiveUpTo(std::size_t size, int timeoutMs);
    int giveUp(int result);

    const Framing framing_;
    bool isBrief_ = false;
    std::string received_;  // the receiving thread's alone
};

}  // namespace quenor
