/*
 * Runs a GStreamer script as the other end of an RTP session and checks sound and reports in both
 * directions. The two sides first tell each other their ports in lines of text, then the test
 * answers every packet it receives with one of its own, so both streams advance in step. At the
 * end the script is asked what it sent, heard and counted.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "base/net/RtpSession.h"
#include "tests/ScriptProgram.h"

namespace quenor {
namespace {

std::string toHex(std::string_view bytes) {
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    for (const unsigned char byte : bytes) text.append({digits[byte >> 4], digits[byte & 15]});
    return text;
}

/// Somebody else's idea of the protocol.
TEST(RtpPeerTest, ExchangesSoundAndReportsWithGStreamer) {
    const ScriptProgram peer("base/net/rtpbin.py");
    std::istringstream ports(peer.readLine());
    std::uint16_t media = 0, reports = 0;
    ports >> media >> reports;
    auto sockets = std::make_unique<RtpSockets>(IPVersion::v4);
    ASSERT_TRUE(sockets->open("127.0.0.1"));
    const int own = sockets->rtp.getLocalAddress()->port;
    RtpSession session(std::move(sockets), 8000);
    ASSERT_TRUE(session.addDestination({"127.0.0.1", media}, reports));
    ASSERT_TRUE(peer.writeLine(std::to_string(own) + ' ' + std::to_string(own + 1)));

    // Its numbers begin at 65,500. Each piece is answered by one.
    std::string heard, sent;
    for (int i = 0; i < 100; ++i) {
        RtpPacket packet;
        ASSERT_EQ(session.receive(packet, 5000), 0) << i;
        // The cast wraps: i = 35 gives 65535 and i = 36 gives 0, so the run crosses the end of the
        // 16-bit numbers.
        EXPECT_EQ(packet.sequence, std::uint16_t(65500 + i));
        heard += packet.payload;
        const std::string piece(160, char(i));
        constexpr std::uint8_t alaw = 8;
        ASSERT_TRUE(
            session.send({.payloadType = alaw, .marker = i == 0, .timestamp = 160u * unsigned(i), .payload = piece}));
        sent += piece;
    }
    const auto ask = [&](const std::string& question) { return peer.writeLine(question) ? peer.readLine() : ""; };
    EXPECT_TRUE(ask("sent").starts_with(toHex(heard)));
    EXPECT_EQ(ask("heard " + std::to_string(sent.size())), toHex(sent));
    // Closing sends a last report, so it has to come before the question about the reports.
    session.close();
    EXPECT_EQ(ask("reports"), "sent 100, missed 0, heard True");
}

}  // namespace
}  // namespace quenor
