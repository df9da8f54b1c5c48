/*
 * Runs an RTP session over a pair of sockets without a thread of its own: send() and receive()
 * also do the work of reporting. A datagram that arrives goes through takeDatagram() to the
 * RtpSource of its sender, which either lets it pass at once or keeps it until takeKept() fetches
 * it in order. One mutex guards the senders, destinations and counters; findSource(), makeRoom()
 * and mayCome() expect it to be held, while sendReports(), hearReports() and isDeserted() lock it
 * themselves. Each call works on its own shared pointer to the sockets, so close() can't take them
 * away from under it.
 */
#include "base/net/RtpSession.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <limits>
#include <random>
#include <utility>

#include "base/net/RtpSource.h"
#include "platform/Clock.h"
#include "platform/NetSocket.h"
#include "platform/Poll.h"
#include "platform/TimeUnits.h"

namespace quenor {
namespace {

constexpr std::int64_t reportInterval = 5 * Second;
constexpr std::int64_t longestSilence = 10 * reportInterval;
constexpr std::size_t mostSources = 16;
constexpr std::size_t longestDatagram = 65'535;

std::uint32_t randomNumber() { return std::random_device()(); }

// Half to one and a half times as long, so that many sessions don't report in step.
std::int64_t spread(std::int64_t interval) { return interval / 2 + randomNumber() % interval; }

// Whole seconds fill the upper 32 bits, the rest becomes a fraction of 2^32 in the lower ones:
// half a second gives 0x80000000.
std::uint64_t reportTime() {
    constexpr std::uint64_t from1900 = 2'208'988'800;
    const auto wall = static_cast<std::uint64_t>(Clock::wall());
    return (wall / Second + from1900) << 32 | ((wall % Second) << 32) / Second;
}

// Compares the port as well, unlike isSameHost().
bool isSame(const NetAddress& a, const NetAddress& b) {
    return a.length() == b.length() && std::memcmp(a.data(), b.data(), a.length()) == 0;
}

bool isSameHost(const NetAddress& a, const NetAddress& b) { return isSame(a, b) || a.text() == b.text(); }

}  // namespace

bool RtpSockets::open(const std::string& localAddress) {
    const IPVersion version = rtp.getIPProtoVer();
    Endpoint local = Endpoint::any(version);
    if (!localAddress.empty()) local.address = localAddress;
    std::list<QNSocket> held;  // so that the system doesn't offer the same port again
    // Say the system offers port 50001: it is odd, so the socket is held and another port is asked
    // for. With 50002, reports try 50003; if that is taken, the pair is given up too. For 65535
    // the sum wraps to 0, but an odd port is never used.
    for (int tries = 0; tries < 50; ++tries) {
        local.port = 0;
        if (!rtp.open() || !rtp.bind(local)) return false;
        const auto bound = rtp.getLocalAddress();
        if (!bound) return false;
        local.port = static_cast<std::uint16_t>(bound->port + 1);
        if (bound->port % 2 == 0 && rtcp.open() && rtcp.bind(local)) return true;
        const int handle = rtp.getHandle();
        // Taken from rtp before held gets it, so that no two sockets have the same handle.
        rtp.setHandle(-1);
        held.emplace_back(version, SocketType::datagram).setHandle(handle);
    }
    return false;
}

// Reports are expected in the same group, one port above the media.
bool RtpSockets::join(const Endpoint& group, const std::string& adapterAddress) {
    Endpoint reports = group;
    ++reports.port;
    const auto joins = [&](QNSocket& socket, const Endpoint& address) {
        if (!socket.open()) return false;
        return adapterAddress.empty() ? socket.bindMulticast(address) : socket.bindMulticast(address, adapterAddress);
    };
    return joins(rtp, group) && joins(rtcp, reports);
}

RtpSession::RtpSession(std::unique_ptr<RtpSockets> sockets, std::uint32_t clockRate)
    : clockRate_(clockRate),
      id_(randomNumber()),
      name_(std::to_string(randomNumber())),
      nextReport_(Clock::steady() + spread(reportInterval / 2)),
      buffer_(longestDatagram),
      sockets_(std::move(sockets)),
      sequence_(static_cast<std::uint16_t>(randomNumber())) {}

RtpSession::~RtpSession() { close(); }

// The copy keeps the sockets alive for a caller that is still using them while close() drops the
// session's own pointer.
std::shared_ptr<RtpSockets> RtpSession::current() const {
    const std::lock_guard guard(mutex_);
    return sockets_;
}

int RtpSession::getHandle() const {
    const auto sockets = current();
    return sockets ? sockets->rtp.getHandle() : -1;
}

// A second call finds no sockets and does nothing, so the destructor may follow an explicit
// close().
void RtpSession::close() {
    std::shared_ptr<RtpSockets> last;
    {
        const std::lock_guard guard(mutex_);
        last = std::exchange(sockets_, nullptr);
        isClosed_ = true;
    }
    if (!last) return;
    // Comes after isClosed_ is set, so that a receiver which wakes up sees it and leaves its loop.
    // The lock is released by now, because sendReports() takes it again.
    waker_.wake();
    sendReports(*last, Clock::steady(), true);
}

bool RtpSession::addDestination(const Endpoint& media, std::uint16_t reportPort) {
    const auto address = NetAddress::parse(media.address, media.port, media.version);
    const auto reports = NetAddress::parse(media.address, reportPort, media.version);
    if (!address || !reports) return false;
    const std::lock_guard guard(mutex_);
    for (const Destination& known : destinations_) {
        if (isSame(known.media, *address)) return false;
    }
    destinations_.push_back({*address, *reports});
    return true;
}

bool RtpSession::send(RtpPacket packet) {
    const std::int64_t now = Clock::steady();
    const auto sockets = current();
    if (!sockets) return false;
    // Somebody who only sends learns here that the others have said goodbye.
    hearReports(*sockets, now);
    if (isDeserted(now)) return false;
    std::vector<Destination> destinations;
    {
        const std::lock_guard guard(mutex_);
        // Number and counters change under one lock, so a report never sees half of an update. The
        // sequence wraps from 65535 to 0, and only payload counts as bytes sent.
        packet.source = id_;
        packet.sequence = sequence_++;
        destinations = destinations_;
        ++sent_.packets;
        sent_.bytes += static_cast<std::uint32_t>(packet.payload.size());
        sent_.timestamp = packet.timestamp;
        lastSent_ = now;
    }
    const std::string datagram = writeRtp(packet);
    if (datagram.size() > longestDatagram) return false;
    // Works on a copy of the list, so the lock isn't held while sending. The result of each send
    // is ignored: one unreachable destination doesn't stop the others.
    for (const Destination& destination : destinations) {
        sendDatagram(sockets->rtp.getHandle(), datagram.data(), datagram.size(), destination.media);
    }
    sendReports(*sockets, now, false);
    return true;
}

// Each round tries the cheapest source first: a kept packet that is next in order, then the
// socket, then a kept packet whose wait is over. Only when all three give nothing does it sleep.
int RtpSession::receive(RtpPacket& packet, int timeoutMs) {
    const auto sockets = current();
    PollDeadline deadline(timeoutMs);
    while (sockets && !isClosed_) {
        const std::int64_t now = Clock::steady();
        sendReports(*sockets, now, false);
        // A time before every due time: only packets without a gap before them come out, or those
        // of a sender that has too many kept.
        constexpr std::int64_t beforeAll = std::numeric_limits<std::int64_t>::min();
        if (takeKept(packet, beforeAll)) return 0;
        NetAddress from;
        const int length = receiveDatagram(sockets->rtp.getHandle(), buffer_.data(), buffer_.size(), from);
        if (length >= 0) {
            // False also for a packet that was kept for later; the next round may then find it in
            // order.
            if (takeDatagram({buffer_.data(), static_cast<std::size_t>(length)}, from, now, packet)) return 0;
            constexpr int mostStrays = 1000;
            if (deadline.allowsAnother(mostStrays)) continue;
            return timedOut;
        }
        if (takeKept(packet, now)) return 0;  // not earlier: what is missing may have waited to be read
        if (isDeserted(now)) return failed;
        const int left = deadline.left();
        if (!wait(*sockets, now, left)) return failed;
        // Checked after wait(), so that even a timeout of 0 looks at the sockets once, and so that
        // close() gives failed rather than timedOut.
        if (left == 0 && !isClosed_) return timedOut;
    }
    return failed;
}

// Until there is something to read or to do. False when the system can't wait.
bool RtpSession::wait(RtpSockets& sockets, std::int64_t now, int timeoutMs) {
    std::int64_t next = nextReport_;
    {
        const std::lock_guard guard(mutex_);
        for (const RtpSource& source : sources_) {
            // A kept packet has to be handed out when its wait is over, even if nothing more
            // arrives.
            if (source.keepsAny()) next = std::min(next, source.getDueTime());
        }
    }
    // Rounded up to milliseconds, so that it doesn't wake just before the time and spin: 1500 left
    // gives 1500 / 1000 + 1 = 2. What is overdue waits 1 at most.
    const int untilNext = static_cast<int>(std::max<std::int64_t>(next - now, 0) / 1000 + 1);
    std::array<PollItem, 3> items{{{sockets.rtp.getHandle()}, {sockets.rtcp.getHandle()}, {waker_.handle()}}};
    if (pollItems(items, timeoutMs < 0 ? untilNext : std::min(timeoutMs, untilNext)) < 0) return false;
    // Unread reports would leave the socket ready, and each following wait would end at once.
    if (items[1].ready) hearReports(sockets, now);
    return true;
}

bool RtpSession::takeKept(RtpPacket& packet, std::int64_t now) {
    const std::lock_guard guard(mutex_);
    for (RtpSource& source : sources_) {
        auto datagram = source.next(now);
        if (!datagram) continue;
        kept_ = std::move(*datagram);
        // Read again because the packet's views must point into kept_, which lasts until the next
        // call. It can't fail: only datagrams that readRtp() accepted are kept.
        packet = *readRtp(kept_);
        return true;
    }
    return false;
}

bool RtpSession::takeDatagram(std::string_view datagram, const NetAddress& from, std::int64_t now, RtpPacket& packet) {
    const auto read = readRtp(datagram);
    if (!read) return false;
    const std::lock_guard guard(mutex_);
    RtpSource* source = findSource(read->source, from, now);
    if (!source) return false;
    // Set on every packet, so a sender that goes on from another port of its host is followed.
    source->mediaAddress = from;
    source->lastHeard = now;
    packet = *read;
    return source->take(packet, datagram, now);
}

bool RtpSession::mayCome(const NetAddress& from) const {
    return destinations_.empty() ||
           std::ranges::any_of(destinations_, [&](const Destination& known) { return isSameHost(known.media, from); });
}

// Two hosts may have chosen the same number; the second one isn't heard then, unless it's the wanted one.
RtpSource* RtpSession::findSource(std::uint32_t id, const NetAddress& from, std::int64_t now) {
    const bool isWanted = wanted_ && isSameHost(*wanted_, from);
    if (onlyWanted_ && !isWanted) return nullptr;
    const auto known = std::ranges::find(sources_, id, &RtpSource::id);
    const bool isKnown = known != sources_.end();
    // One of the two addresses is there, as both callers store one right after a source is made.
    if (isKnown && isSameHost(known->mediaAddress ? *known->mediaAddress : *known->reportAddress, from)) return &*known;
    if (isKnown && !isWanted) return nullptr;
    // The wanted host takes its number back from whoever used it first.
    if (isKnown) sources_.erase(known);
    // The session's own number comes back when a group returns what was sent to it. makeRoom() is
    // asked last, because it may throw a source out.
    if (id == id_ || !mayCome(from) || !makeRoom(isWanted, now)) return nullptr;
    hadSources_ = true;
    RtpSource& source = sources_.emplace_back(id, clockRate_);
    source.isWanted = isWanted;
    source.lastTaken = now;
    return &source;
}

// By the one whose media nobody took longest.
bool RtpSession::makeRoom(bool isForWanted, std::int64_t now) {
    if (sources_.size() < mostSources) return true;
    // false sorts before true, so the wanted host's sources are the last to go; among the others
    // the smallest lastTaken is the oldest.
    const auto last = std::ranges::min_element(
        sources_, {}, [](const RtpSource& source) { return std::pair(source.isWanted, source.lastTaken); });
    // A newcomer from the wanted host needn't wait. Any other one is refused while the oldest was
    // taken less than a second ago, which gives each sender time to prove useful.
    const bool isAtOnce = isForWanted && !last->isWanted;
    if (!isAtOnce && now - last->lastTaken < Second) return false;
    sources_.erase(last);
    return true;
}

void RtpSession::want(const Endpoint& host) {
    const std::lock_guard guard(mutex_);
    // An address that can't be parsed leaves nobody wanted.
    wanted_ = NetAddress::parse(host.address, host.port, host.version);
}

void RtpSession::keep(std::uint32_t source) {
    const std::lock_guard guard(mutex_);
    const auto known = std::ranges::find(sources_, source, &RtpSource::id);
    if (known == sources_.end()) return;
    known->lastTaken = Clock::steady();
    // The exchange makes the clearing happen once; from then on findSource() turns everybody else
    // away.
    if (!known->isWanted || std::exchange(onlyWanted_, true)) return;
    sources_.remove_if([](const RtpSource& other) { return !other.isWanted; });
}

void RtpSession::hearReports(RtpSockets& sockets, std::int64_t now) {
    std::array<char, 2048> datagram;
    NetAddress from;
    // Bounded, so that a flood of reports can't hold up the media.
    for (int left = 100; left > 0; --left) {
        const int length = receiveDatagram(sockets.rtcp.getHandle(), datagram.data(), datagram.size(), from);
        // Too long for the buffer: skipped, as others may be waiting behind it.
        if (length == -EMSGSIZE) continue;
        if (length < 0) return;
        const std::lock_guard guard(mutex_);
        readRtcp({datagram.data(), static_cast<std::size_t>(length)}, [&](const RtcpReport& report) {
            RtpSource* source = findSource(report.source, from, now);
            if (!source) return;
            source->reportAddress = from;
            source->lastHeard = now;
            // Once gone, a source stays marked, even if a report from before its goodbye arrives
            // late.
            source->hasLeft = source->hasLeft || report.isGoodbye;
            if (report.sent) source->hear(*report.sent, now);
        });
    }
}

void RtpSession::sendReports(RtpSockets& sockets, std::int64_t now, bool isGoodbye) {
    if (now < nextReport_ && !isGoodbye) return;
    RtcpReport report;
    std::vector<NetAddress> receivers;
    {
        const std::lock_guard guard(mutex_);
        nextReport_ = now + spread(reportInterval);
        report.source = id_;
        report.isGoodbye = isGoodbye;
        // Who has sent nothing for two intervals reports as a mere receiver.
        if (lastSent_ != 0 && now - lastSent_ < 2 * reportInterval) {
            report.sent = sent_;
            report.sent->time = reportTime();
            // Moves the last packet's timestamp on to the moment of the report: at 90000 Hz, half
            // a second later adds 45000.
            report.sent->timestamp += static_cast<std::uint32_t>((now - lastSent_) * clockRate_ / Second);
        }
        // A peer is often both destination and source, and gets the report once all the same.
        const auto add = [&](const NetAddress& address) {
            const auto isThis = [&](const NetAddress& other) { return isSame(other, address); };
            if (std::ranges::none_of(receivers, isThis)) receivers.push_back(address);
        };
        for (const Destination& destination : destinations_) add(destination.reports);
        for (RtpSource& source : sources_) {
            // report() also starts the next period of loss, so it is called once for each report.
            if (const auto block = source.report(now)) report.blocks.push_back(*block);
            if (const auto address = source.findReportAddress()) add(*address);
        }
    }
    const std::string datagram = writeRtcp(report, name_);
    for (const NetAddress& receiver : receivers) {
        sendDatagram(sockets.rtcp.getHandle(), datagram.data(), datagram.size(), receiver);
    }
}

// What a sender's goodbye has overtaken still counts.
bool RtpSession::isDeserted(std::int64_t now) {
    const std::lock_guard guard(mutex_);
    sources_.remove_if([&](const RtpSource& source) {
        return !source.keepsAny() && (source.hasLeft || now - source.lastHeard > longestSilence);
    });
    // Before anybody was heard the list is empty too, which doesn't end the session.
    return hadSources_ && sources_.empty();
}

}  // namespace quenor
