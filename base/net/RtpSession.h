#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "base/net/QNSocket.h"
#include "base/net/RtpPackets.h"
#include "platform/PollWaker.h"

namespace quenor {

class RtpSource;

/// Two UDP sockets, one for media and one for the reports about it.
struct RtpSockets {
    explicit RtpSockets(IPVersion version) : rtp(version, SocketType::datagram), rtcp(version, SocketType::datagram) {}

    /// Binds both to neighbouring ports, media to an even one; to every local address unless one is named.
    bool open(const std::string& localAddress = {});
    /// Hears a group by the adapter that has the address; without one, by the adapter that the system chooses.
    bool join(const Endpoint& group, const std::string& adapterAddress = {});

    QNSocket rtp, rtcp;
};

/// Sends and receives media by RTP, and tells every sender how it arrives.
///
/// One thread may receive while another one sends, and any may close; whoever waits then returns at once. There is no
/// thread inside: reports go out, and those of others are heard, while somebody sends or receives.
///
/// Packets come in the order of their numbers, each once. What is missing, and what may come before a sender's first
/// packet, is waited for up to 50 ms. A session with destinations hears only their hosts.
///
/// Memory stays bounded, whatever peers send: there are places for 16 senders at a time. Where more may speak, as in a
/// group, want() names the host that always has one, and keep() tells whose media are of use; the others have a second
/// each. Once the wanted host's are of use, nobody else is heard: he might send under its name.
class RtpSession {
public:
    static constexpr int failed = QNSocket::failed;
    static constexpr int timedOut = QNSocket::timedOut;

    /// Takes over sockets that are open and bound. The clock rate is that of the timestamps, in hertz.
    RtpSession(std::unique_ptr<RtpSockets> sockets, std::uint32_t clockRate);
    ~RtpSession();

    /// Where media goes to, and reports to another port there. False for an address that it has or that is none.
    bool addDestination(const Endpoint& media, std::uint16_t reportPort);

    /// Sends it to every destination; source and sequence are the session's. False when it is too long or the session
    /// has ended; what the network drops is nobody's failure.
    bool send(RtpPacket packet);

    /// The next packet: 0, timedOut, or failed once the session is closed or everybody who was heard has left or has
    /// been silent for 50 s. Its bytes are valid until the next call.
    int receive(RtpPacket& packet, int timeoutMs);

    /// Before the first packet.
    void want(const Endpoint& host);
    /// The sender of a packet that came.
    void keep(std::uint32_t source);

    /// Says goodbye and closes the sockets.
    void close();

    /// Of the media socket, for those who wait on it themselves; -1 after close().
    int getHandle() const;

private:
    struct Destination {
        NetAddress media, reports;
    };

    std::shared_ptr<RtpSockets> current() const;
    bool takeKept(RtpPacket& packet, std::int64_t now);
    bool takeDatagram(std::string_view datagram, const NetAddress& from, std::int64_t now, RtpPacket& packet);
    RtpSource* findSource(std::uint32_t id, const NetAddress& from, std::int64_t now);
    bool makeRoom(bool isForWanted, std::int64_t now);
    bool mayCome(const NetAddress& from) const;
    void hearReports(RtpSockets& sockets, std::int64_t now);
    void sendReports(RtpSockets& sockets, std::int64_t now, bool isGoodbye);
    bool isDeserted(std::int64_t now);
    bool wait(RtpSockets& sockets, std::int64_t now, int timeoutMs);

    const std::uint32_t clockRate_;
    const std::uint32_t id_;
    const std::string name_;
    PollWaker waker_;
    std::atomic<bool> isClosed_{false};
    std::atomic<std::int64_t> nextReport_;

    // the receiving thread's alone
    std::vector<char> buffer_;
    std::string kept_;

    mutable std::mutex mutex_;  // guards the rest, for moments
    std::shared_ptr<RtpSockets> sockets_;
    std::vector<Destination> destinations_;
    std::optional<NetAddress> wanted_;
    bool onlyWanted_ = false;
    std::list<RtpSource> sources_;
    bool hadSources_ = false;
    std::uint16_t sequence_;
    RtcpSent sent_;
    std::int64_t lastSent_ = 0;
};

}  // namespace quenor
