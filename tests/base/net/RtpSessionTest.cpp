/*
 * Sends hand-numbered RTP packets and RTCP reports to an RtpSession and checks what it hands out
 * and when it ends. Sender writes datagrams straight to its own sockets, so that a test can swap,
 * drop or repeat numbers, which a session as the source would not allow. Receiver holds the
 * session under test and turns what arrives into a list of numbers to compare. Tests about silence
 * and reports move the clock with ClockShift in place of waiting. Many tests read a few packets
 * first, because the session judges later numbers by those it has already handed out.
 */
#include "base/net/RtpSession.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

#include "platform/Clock.h"
#include "platform/Thread.h"
#include "platform/TimeUnits.h"
#include "tests/HasIPv6.h"
#include "tests/OwnNamespace.h"
#include "tests/TwoNetworks.h"

namespace quenor {
namespace {

/// A sender that numbers its packets as a test wants.
class Sender {
public:
    explicit Sender(IPVersion version = IPVersion::v4) : sockets_(version) { sockets_.open(address(version)); }

    static std::string address(IPVersion version) { return version == IPVersion::v6 ? "::1" : "127.0.0.1"; }

    void send(const Endpoint& to, std::uint16_t sequence, std::string_view payload = "media") {
        send(to, {.source = source, .sequence = sequence, .payload = payload});
    }
    void send(const Endpoint& to, const RtpPacket& packet) {
        const std::string datagram = writeRtp(packet);
        // A failed ASSERT leaves just this helper: the test is marked as failed, but its body goes
        // on after the call.
        ASSERT_EQ(sockets_.rtp.sendTo(datagram.data(), int(datagram.size()), to), int(datagram.size()));
    }
    void report(const Endpoint& to, const RtcpReport& report) {
        const std::string datagram = writeRtcp(report, "sender");
        sockets_.rtcp.sendTo(datagram.data(), int(datagram.size()), to);
    }
    Endpoint media() { return *sockets_.rtp.getLocalAddress(); }
    QNSocket& reports() { return sockets_.rtcp; }

    static constexpr std::uint32_t source = 77;

private:
    RtpSockets sockets_;
};

struct Receiver {
    explicit Receiver(IPVersion version = IPVersion::v4) {
        auto sockets = std::make_unique<RtpSockets>(version);
        EXPECT_TRUE(sockets->open(Sender::address(version)));
        // Both addresses are noted before the move below, which leaves this pointer empty.
        media = *sockets->rtp.getLocalAddress();
        reports = *sockets->rtcp.getLocalAddress();
        session = std::make_unique<RtpSession>(std::move(sockets), 90000);
    }
    /// The numbers of so many packets, and of what comes in the moment after them.
    std::vector<int> read(std::size_t count) {
        std::vector<int> sequences;
        // Up to count packets may take 20 seconds each, so a slow machine does no harm. After them
        // the wait is 200 ms, long enough for a surplus or doubled packet to land in the list and
        // spoil the comparison. With a count of 0 just the short wait applies, which is how a test
        // shows that nothing arrives.
        const auto next = [&](RtpPacket& packet) {
            return session->receive(packet, sequences.size() < count ? 20'000 : 200);
        };
        for (RtpPacket packet; next(packet) == 0;) sequences.push_back(packet.sequence);
        return sequences;
    }
    Endpoint media, reports;
    std::unique_ptr<RtpSession> session;
};

TEST(RtpSocketsTest, HaveNeighbouringPortsTheFirstEven) {
    // A single pair could start at an even port by chance; twenty in a row hardly can.
    for (int i = 0; i < 20; ++i) {
        RtpSockets sockets(IPVersion::v4);
        ASSERT_TRUE(sockets.open());
        const int port = sockets.rtp.getLocalAddress()->port;
        EXPECT_EQ(port % 2, 0);
        EXPECT_EQ(sockets.rtcp.getLocalAddress()->port, port + 1);
    }
}

// One case: the numbers in the order they are sent, and the list that the session should hand out.
// The name becomes the end of the test's name, so it has to be unique and made of letters, digits
// or underscores.
struct Order {
    const char* name;
    std::vector<int> sent, received;
};

class RtpOrderTest : public testing::TestWithParam<Order> {};

// The order is that of 16-bit numbers that wrap: 0 follows 65535, so 65533, 65535, 0, 65534, 1 is
// just one late packet. In the two cases "AtTheStart" the very first packet is already the late
// one's successor, so the session can't hand it out at once. In the last case 30000 is a lone jump
// that is dropped, and 12 still follows 11.
INSTANTIATE_TEST_SUITE_P(, RtpOrderTest,
                         testing::Values(Order{"Swapped", {10, 12, 11, 13}, {10, 11, 12, 13}},
                                         Order{"SwappedAtTheStart", {11, 10, 12}, {10, 11, 12}},
                                         Order{"Doubled", {10, 10, 11, 12, 11, 13}, {10, 11, 12, 13}},
                                         Order{"Lost", {10, 11, 14, 15}, {10, 11, 14, 15}},
                                         Order{"Wrapping", {65533, 65535, 0, 65534, 1}, {65533, 65534, 65535, 0, 1}},
                                         Order{"WrappingAtTheStart", {0, 65535, 1}, {65535, 0, 1}},
                                         Order{"WithAStray", {10, 11, 30000, 12, 13}, {10, 11, 12, 13}}),
                         [](const auto& test) { return test.param.name; });

TEST_P(RtpOrderTest, PacketsComeInTheirOrderAndOnce) {
    Sender sender;
    Receiver receiver;
    for (const int sequence : GetParam().sent) sender.send(receiver.media, std::uint16_t(sequence));
    EXPECT_EQ(receiver.read(GetParam().received.size()), GetParam().received);
}

TEST(RtpSessionTest, ALongStreamThatBeginsAtTheEndOfTheNumbersArrivesWhole) {
    Sender sender;
    Receiver receiver;
    RtpPacket packet;
    // 70,000 packets are more than the 65,536 numbers there are: the count passes 0 at i = 36 and
    // again at i = 65,572. Reading each packet before sending the next keeps the socket's buffer
    // from filling up, which would lose some.
    for (int i = 0; i < 70000; ++i) {
        sender.send(receiver.media, std::uint16_t(65500 + i));
        ASSERT_EQ(receiver.session->receive(packet, 5000), 0);
        ASSERT_EQ(packet.sequence, std::uint16_t(65500 + i));
    }
}

TEST(RtpSessionTest, WhatIsMissingHoldsTheRestUpOnlyForAMoment) {
    Sender sender;
    Receiver receiver;
    for (const int sequence : {1, 2, 3}) sender.send(receiver.media, std::uint16_t(sequence));
    // Reading these first settles where the count stands, so that the missing 4 is seen as a gap
    // and not as a start at 5.
    EXPECT_EQ(receiver.read(3).size(), 3);
    for (int i = 5; i < 200; ++i) sender.send(receiver.media, std::uint16_t(i));
    // The numbers 5 to 199 make 195. All of them must come although 4 never does, so the session
    // has to give up on it and lose nothing that queued up behind.
    std::vector<int> expected(195);
    std::iota(expected.begin(), expected.end(), 5);
    EXPECT_EQ(receiver.read(expected.size()), expected);
}

TEST(RtpSessionTest, ASenderMayCountAnew) {
    Sender sender;
    Receiver receiver;
    for (const int sequence : {1, 2, 3}) sender.send(receiver.media, std::uint16_t(sequence));
    EXPECT_EQ(receiver.read(3).size(), 3);
    for (const int sequence : {30000, 30001, 30002}) sender.send(receiver.media, std::uint16_t(sequence));
    // The first packet after the jump, 30000, is not handed out, since it could be a stray. Its
    // successor 30001 proves the new count, and from there on packets arrive.
    EXPECT_EQ(receiver.read(2), (std::vector{30001, 30002}));
}

TEST(RtpSessionTest, ALatePacketIsGone) {
    Sender sender;
    Receiver receiver;
    for (const int sequence : {1, 2, 4}) sender.send(receiver.media, std::uint16_t(sequence));
    // Handing out 4 means that the session has given up on 3. When 3 does come it would break the
    // order, so it is dropped and 5 follows.
    EXPECT_EQ(receiver.read(3), (std::vector{1, 2, 4}));
    for (const int sequence : {3, 5}) sender.send(receiver.media, std::uint16_t(sequence));
    EXPECT_EQ(receiver.read(1), std::vector{5});
}

class RtpVersionTest : public testing::TestWithParam<IPVersion> {};
INSTANTIATE_TEST_SUITE_P(, RtpVersionTest, testing::Values(IPVersion::v4, IPVersion::v6),
                         [](const auto& test) { return test.param == IPVersion::v6 ? "IPv6" : "IPv4"; });

TEST_P(RtpVersionTest, EverythingInAPacketArrives) {
    if (GetParam() == IPVersion::v6 && !hasIPv6()) GTEST_SKIP() << "no IPv6 here";
    Receiver receiver(GetParam()), other(GetParam()), sender(GetParam());
    ASSERT_TRUE(sender.session->addDestination(receiver.media, receiver.reports.port));
    ASSERT_TRUE(sender.session->addDestination(other.media, other.reports.port));
    // The media address alone decides what counts as the same destination: another port for the
    // reports doesn't make it a new one.
    EXPECT_FALSE(sender.session->addDestination(other.media, 7001)) << "it has this one";
    const std::string heads(72, 'h'), longest(65000, 'm');
    // The timestamp lies above 2,147,483,647 and would turn negative if it passed through a signed
    // 32-bit number on the way.
    ASSERT_TRUE(sender.session->send({.payloadType = 100,
                                      .marker = true,
                                      .timestamp = 4'000'000'000,
                                      .extensionId = 100,
                                      .extension = heads,
                                      .payload = longest}));
    ASSERT_TRUE(sender.session->send({.timestamp = 5, .payload = "short"}));
    // With the 12 bytes of the RTP header this makes 65,542, more than the 65,535 that a UDP
    // length can state, so the send has to report failure.
    EXPECT_FALSE(sender.session->send({.payload = std::string(65530, 'm')}));
    for (Receiver* each : {&receiver, &other}) {
        RtpPacket packet;
        ASSERT_EQ(each->session->receive(packet, 5000), 0);
        EXPECT_EQ(packet.payloadType, 100);
        EXPECT_TRUE(packet.marker);
        EXPECT_EQ(packet.timestamp, 4'000'000'000);
        EXPECT_EQ(packet.extensionId, 100);
        EXPECT_EQ(packet.extension, heads);
        EXPECT_EQ(packet.payload, longest);
        // The same packet object is filled again, so receive must reset the marker and the
        // extension that the first one left in it.
        ASSERT_EQ(each->session->receive(packet, 5000), 0);
        EXPECT_FALSE(packet.marker);
        EXPECT_TRUE(packet.extension.empty());
        EXPECT_EQ(packet.payload, "short");
    }
}

TEST(RtpSessionTest, WithADestinationOnlyItsHostIsHeard) {
    Sender sender;
    Receiver receiver;
    ASSERT_TRUE(receiver.session->addDestination(sender.media(), 9));
    RtpSockets foreign(IPVersion::v4);
    ASSERT_TRUE(foreign.open("127.0.0.2"));
    const std::string datagram = writeRtp({.source = Sender::source, .sequence = 3, .payload = "foreign"});
    const auto disturb = [&] { foreign.rtp.sendTo(datagram.data(), int(datagram.size()), receiver.media); };
    disturb();
    for (const int sequence : {1, 2, 3}) sender.send(receiver.media, std::uint16_t(sequence));
    disturb();
    EXPECT_EQ(receiver.read(3), (std::vector{1, 2, 3}));
}

TEST(RtpSessionTest, TheWantedSenderHasAPlaceWhoeverElseSpeaks) {
    Sender sender;
    Receiver receiver;
    receiver.session->want(sender.media());
    RtpSockets strangers(IPVersion::v4);
    ASSERT_TRUE(strangers.open("127.0.0.2"));
    const auto disturb = [&](std::uint32_t source) {
        const std::string datagram = writeRtp({.source = source, .sequence = 500, .payload = "foreign"});
        strangers.rtp.sendTo(datagram.data(), int(datagram.size()), receiver.media);
    };
    // Sixteen strangers, each with a source number of its own, speak before the wanted sender
    // does. All are heard, and the wanted one must still find room afterwards.
    for (std::uint32_t source = 1; source <= 16; ++source) disturb(source);
    EXPECT_EQ(receiver.read(16).size(), 16);
    for (const int sequence : {1, 2}) sender.send(receiver.media, std::uint16_t(sequence));
    EXPECT_EQ(receiver.read(2), (std::vector{1, 2}));
    for (std::uint32_t source = 1; source <= 40; ++source) disturb(source + 100);
    for (const int sequence : {3, 4}) sender.send(receiver.media, std::uint16_t(sequence));
    RtpPacket packet;
    // Packets of the strangers may come in between, so the loop counts those of the wanted source
    // and ends after its 3 and 4.
    for (int heard = 0; heard < 2; heard += packet.source == Sender::source)
        ASSERT_EQ(receiver.session->receive(packet, 20'000), 0);
    // From here on no other source is heard: neither 101, which a stranger has used before, nor
    // the new 200 may reach the list.
    receiver.session->keep(Sender::source);
    disturb(101);
    disturb(200);
    sender.send(receiver.media, 5);
    EXPECT_EQ(receiver.read(1), std::vector{5}) << "the others may have been the wanted one until it was of use";
}

TEST(RtpSessionTest, NobodyTakesTheNumberOfTheWantedSender) {
    Sender sender;
    Receiver receiver;
    receiver.session->want(sender.media());
    RtpSockets stranger(IPVersion::v4);
    ASSERT_TRUE(stranger.open("127.0.0.2"));
    const std::string datagram = writeRtp({.source = Sender::source, .sequence = 500, .payload = "foreign"});
    stranger.rtp.sendTo(datagram.data(), int(datagram.size()), receiver.media);
    // Until the wanted sender speaks, the stranger with its source number is heard, as any other
    // would be.
    EXPECT_EQ(receiver.read(1), std::vector{500});
    for (const int sequence : {1, 2}) sender.send(receiver.media, std::uint16_t(sequence));
    // The 1 is handed out at once, though it lies far from 500. A sender that merely counts anew
    // would lose its first packet, so the session must have started afresh for the wanted address.
    EXPECT_EQ(receiver.read(2), (std::vector{1, 2}));
}

TEST(RtpSessionTest, ASenderHearsHowItsMediaArrives) {
    ClockShift clock;
    Sender sender;
    Receiver receiver;
    clock.advance(-3600 * Second);  // no other report is due before the last one
    // Each byte of the time is different, which shows below which four of the eight the answer
    // repeats: the middle ones, 03 to 06.
    sender.report(receiver.reports, {.source = Sender::source, .sent = RtcpSent{.time = 0x0102030405060708}});
    for (const int sequence : {10, 11, 13, 14}) sender.send(receiver.media, std::uint16_t(sequence));
    EXPECT_EQ(receiver.read(4).size(), 4);
    receiver.session->close();  // with its last report

    char datagram[1500];
    const int length = sender.reports().recvFrom(datagram, sizeof datagram, nullptr, 5000);
    const std::string expected{'\x81', '\xC9', 0, 7};  // one block, a receiver's report, eight words
    // The report's header and the source number of its writer take 8 bytes and the block 24, which
    // makes the 32 that must be there before the offsets below may be used.
    ASSERT_GT(length, 32);
    EXPECT_EQ(std::string(datagram, 4), expected);
    const std::string block(datagram + 8, 24);
    EXPECT_EQ(block.substr(0, 4), (std::string{0, 0, 0, Sender::source}));
    // The first byte is the lost share in 256ths: of the five numbers 10 to 14 one is missing, and
    // 256 / 5 is 51 when rounded down. The other three bytes hold the total lost, 1.
    EXPECT_EQ(block.substr(4, 4), (std::string{51, 0, 0, 1})) << "one of five is lost";
    // The highest number heard, with the count of wraps in its upper half, here 0.
    EXPECT_EQ(block.substr(8, 4), (std::string{0, 0, 0, 14}));
    EXPECT_EQ(block.substr(16, 4), "\x03\x04\x05\x06") << "names the report that it has heard";
    // A goodbye without a reason takes 8 bytes, and its type is the second of them, hence 7 from
    // the end.
    EXPECT_EQ(datagram[length - 7], '\xCB') << "ends with a goodbye";
}

TEST(RtpSessionTest, EndsWhenTheLastSenderSaysGoodbye) {
    Sender sender;
    Receiver receiver;
    RtpPacket packet;
    // Before anybody has spoken, silence is a mere time-out and not the end of the session.
    EXPECT_EQ(receiver.session->receive(packet, 0), RtpSession::timedOut);
    for (const int sequence : {1, 3}) sender.send(receiver.media, std::uint16_t(sequence));
    // This goodbye is from source 78, which sent no media. It must not be taken for the end of 77.
    sender.report(receiver.reports, {.source = Sender::source + 1, .isGoodbye = true});
    sender.report(receiver.reports, {.source = Sender::source, .isGoodbye = true});
    // Number 2 is still missing when the goodbye comes. The 3 that waits behind it must be handed
    // out before receive starts to fail.
    EXPECT_EQ(receiver.read(2), (std::vector{1, 3})) << "what came before it still counts";
    EXPECT_EQ(receiver.session->receive(packet, 5000), RtpSession::failed);
    EXPECT_FALSE(receiver.session->send({.payload = "anybody there?"}));
}

TEST(RtpSessionTest, EndsWhenTheLastSenderHasBeenSilentForLong) {
    ClockShift clock;
    Sender sender;
    Receiver receiver;
    sender.send(receiver.media, 1);
    EXPECT_EQ(receiver.read(1), std::vector{1});
    clock.advance(40 * Second);
    sender.send(receiver.media, 2);
    // The second packet starts the silence anew. Without that, the next step would stand 80
    // seconds after the first packet and already count as the end.
    EXPECT_EQ(receiver.read(1), std::vector{2});
    clock.advance(40 * Second);
    RtpPacket packet;
    EXPECT_EQ(receiver.session->receive(packet, 0), RtpSession::timedOut);
    // That makes 51 seconds since the last packet, while 40 were still a time-out, so the limit
    // lies between the two.
    clock.advance(11 * Second);
    EXPECT_EQ(receiver.session->receive(packet, 0), RtpSession::failed);
}

TEST(RtpSessionTest, CloseWakesWhoeverWaits) {
    Receiver receiver;
    Thread closer;
    ASSERT_TRUE(closer.start("closer", [&] { receiver.session->close(); }));
    RtpPacket packet;
    // With -1 there is no limit, so nothing but the close can end this call. If the other thread
    // closes first, the call has to fail just the same.
    EXPECT_EQ(receiver.session->receive(packet, -1), RtpSession::failed);
    closer.join();
    EXPECT_EQ(receiver.session->getHandle(), -1);
    EXPECT_FALSE(receiver.session->send({.payload = "late"}));
}

TEST(RtpSessionTest, BrokenDatagramsChangeNothing) {
    Sender sender;
    Receiver receiver;
    // The payload is empty on purpose: any shorter piece then cuts into the header or the
    // extension. With a payload, some pieces would still be valid packets.
    const std::string whole =
        writeRtp({.source = 5, .sequence = 9, .extensionId = 100, .extension = "12345678", .payload = ""});
    QNSocket socket(IPVersion::v4, SocketType::datagram);
    ASSERT_TRUE(socket.open());
    for (std::size_t length = 1; length < whole.size(); ++length) {
        socket.sendTo(whole.data(), int(length), receiver.media);
        socket.sendTo(whole.data(), int(length), receiver.reports);
    }
    std::string padded = whole;
    // Sets the bit that announces padding. The last byte then says how much there is, 255, which
    // is more than the whole datagram.
    padded[0] |= 0x20;
    padded.back() = '\xFF';  // more padding than bytes
    socket.sendTo(padded.data(), int(padded.size()), receiver.media);
    EXPECT_TRUE(receiver.read(0).empty());
    // The first whole packet is heard at once, so the broken ones have left no source and no count
    // behind.
    sender.send(receiver.media, 1);
    EXPECT_EQ(receiver.read(1), std::vector{1});
}

TEST_P(RtpVersionTest, AGroupIsHeardOnTheStatedAdapter) {
    // Needs the two adapters of the namespace; without them the body ends here and checks nothing.
    if (!isInNamespace(twoAdapters)) return;
    const bool isV6 = GetParam() == IPVersion::v6;
    const Endpoint group{isV6 ? "ff12::7" : "234.5.6.9", 31010, GetParam()};
    const std::string adapter = isV6 ? "fd00:1::1" : "10.1.1.1";
    auto sockets = std::make_unique<RtpSockets>(GetParam());
    ASSERT_TRUE(sockets->join(group, adapter));
    RtpSession session(std::move(sockets), 90000);

    QNSocket sender(GetParam(), SocketType::datagram);
    ASSERT_TRUE(sender.open() && sender.bind({adapter, 0, GetParam()}) && sender.joinMulticastGroup(group));
    const std::string datagram = writeRtp({.source = 4, .sequence = 8, .payload = "to all"});
    ASSERT_GT(sender.sendTo(datagram.data(), int(datagram.size()), group), 0);
    RtpPacket packet;
    ASSERT_EQ(session.receive(packet, 5000), 0);
    EXPECT_EQ(packet.payload, "to all");
}

}  // namespace
}  // namespace quenor
