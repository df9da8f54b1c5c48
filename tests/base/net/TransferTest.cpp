/*
 * Drives the stream and datagram transfers over real loopback sockets and checks the result codes
 * they return. For streams, a bare peer socket writes raw bytes, so a test decides where a command
 * is cut, while the transfer puts the pieces together in the packet shared by the fixture. The
 * framing gives the head's length, the function that reads it and the code for a head that is
 * refused. In these tests -213 means that no whole command has come yet and the call may be
 * repeated, while -4 answers calls on a transfer that isn't open.
 */
#include <gtest/gtest.h>

#include <charconv>

#include "base/Settings.h"
#include "base/net/DatagramTransfer.h"
#include "base/net/StreamTransfer.h"
#include "tests/Await.h"

namespace quenor {
namespace {

// The head of these commands is the length of the body, in twelve digits.
std::optional<std::size_t> readLength(std::string_view head) {
    std::size_t length = 0;
    const auto [end, error] = std::from_chars(head.data(), head.data() + head.size(), length);
    // The number must fill the head to its end. from_chars is content with leading digits, so "12
    // bytes" would pass as 12 if only the error were checked.
    if (error != std::errc() || end != head.data() + head.size()) return std::nullopt;
    return length;
}
constexpr Framing framing{12, readLength, -231};

std::string headOf(std::size_t length) {
    const std::string digits = std::to_string(length);
    // Pads with zeros on the left: 7 becomes "000000000007". The length must not have more than
    // twelve digits, or the subtraction wraps around.
    return std::string(framing.headLength - digits.size(), '0') + digits;
}
std::string command(std::size_t length) { return headOf(length) + std::string(length, 'x'); }

/// A transfer and the bare socket at the other end.
class StreamTransferTest : public testing::Test {
protected:
    StreamTransferTest() { connect(); }
    // Runs again within a test once the transfer has closed. Connecting before accepting works in
    // one thread because the system completes the connection in the listener's queue. The port is
    // asked from the listener, since bind names none.
    void connect() {
        QNSocket listener(IPVersion::v4, SocketType::stream);
        EXPECT_TRUE(listener.open() && listener.bind({"127.0.0.1"}) && listener.listen(1));
        EXPECT_EQ(transfer_.open(), 0);
        EXPECT_EQ(transfer_.connectTimed(*listener.getLocalAddress(), 5000), 0);
        EXPECT_EQ(listener.accept(peer_, 5000), 0);
    }
    void feed(std::string_view bytes) {
        EXPECT_EQ(peer_.send(bytes.data(), int(bytes.size()), 1000), int(bytes.size()));
    }
    int receive(int timeoutMs = 20) { return transfer_.receiveCommand(packet_, timeoutMs, from_); }

    StreamTransfer transfer_{IPVersion::v4, framing};
    QNSocket peer_{IPVersion::v4, SocketType::stream};
    std::string packet_;
    Endpoint from_;
};

TEST_F(StreamTransferTest, PutsCommandsTogether) {
    const std::string first = command(200'000);
    // Ten bytes are less than the head of twelve, so not even the length is known. After the next
    // hundred the head is whole, but 98 bytes of body are far from 200,000.
    feed(first.substr(0, 10));
    EXPECT_EQ(receive(), -213);
    feed(first.substr(10, 100));
    EXPECT_EQ(receive(), -213);
    EXPECT_EQ(receive(), -213);
    // The rest comes together with two further commands. A receive must hand out one command and
    // keep what lies behind it for the next call.
    feed(first.substr(110) + command(0) + command(7));
    for (const std::size_t length : {200'000, 0, 7}) {
        EXPECT_EQ(receive(5000), 0);
        EXPECT_EQ(packet_, command(length));
    }
    EXPECT_EQ(from_, transfer_.getSocket().getAddress());
    EXPECT_EQ(receive(), -213);
}

TEST_F(StreamTransferTest, TakesALongCommandInPiecesForWhoeverCanNotWait) {
    const std::string whole = command(300'000);
    feed(whole.substr(0, 200'000));
    int calls = 0;
    // Data may arrive late, so the call is repeated until the long part shows. It can't succeed
    // here: 200,000 of 300,012 bytes were sent.
    await("a long part", [&] {
        EXPECT_EQ(receive(0), -213);
        return transfer_.hasLongPart();
    });
    feed(whole.substr(200'000));
    for (int result = -213; result == -213; ++calls) result = receive(0);
    // More than one call means that at least one gave -213 with the rest already sent, so a call
    // without waiting doesn't take it all at once.
    EXPECT_GT(calls, 1);
    EXPECT_EQ(packet_, whole);
    EXPECT_FALSE(transfer_.hasPart() || transfer_.hasLongPart());
}

// Once part of a command is out, the peer would read the start of the next one as the missing
// body. The transfer therefore closes, and later calls get -4.
TEST_F(StreamTransferTest, ClosesAfterPartOfACommand) {
    const std::string large = command(50'000'000);  // more than the system takes while nobody reads
    EXPECT_EQ(transfer_.sendCommand(large, {}, 50), -210);
    EXPECT_FALSE(transfer_.isOpen());
    EXPECT_EQ(transfer_.sendCommand(command(0), {}, 50), -4);
    EXPECT_EQ(receive(), -4);
}

TEST_F(StreamTransferTest, ClosesAtWhatIsNoCommand) {
    // One length is just over the limit, the other head has twelve characters but no number. Four
    // bytes follow, so -231 must come from the head alone, without waiting for a body.
    for (const std::string& head : {headOf(Settings::instance().messageBytes + 1), std::string("no length ..")}) {
        feed(head + "rest");
        EXPECT_EQ(receive(5000), -231);
        EXPECT_FALSE(transfer_.isOpen());
        connect();
        feed(command(3));
        EXPECT_EQ(receive(5000), 0) << "nothing of the old connection stays";
        EXPECT_EQ(packet_, command(3));
    }
}

TEST(DatagramTransferTest, MovesWholeDatagrams) {
    DatagramTransfer here(IPVersion::v4);
    DatagramTransfer there(IPVersion::v4);
    std::string packet = "old";
    Endpoint from;
    EXPECT_EQ(here.receiveCommand(packet, 0, from), -4);
    // The codes are joined with | so that all four calls run; the result is 0 only if each of them
    // gave 0.
    ASSERT_EQ(here.open() | there.open() | here.bind({"127.0.0.1"}) | there.bind({"127.0.0.1"}), 0);
    const Endpoint address = *here.getSocket().getLocalAddress();
    // 5600 bytes is the longest datagram taken. One byte more can be sent but gives -212 at the
    // receiver, and the -213 after it shows that nothing of it stays queued.
    for (const std::size_t length : {5600, 5601}) EXPECT_EQ(there.sendCommand(std::string(length, 'x'), address, 0), 0);
    EXPECT_EQ(here.receiveCommand(packet, 5000, from), 0);
    EXPECT_EQ(packet, std::string(5600, 'x'));
    EXPECT_EQ(from, *there.getSocket().getLocalAddress());
    EXPECT_EQ(here.receiveCommand(packet, 5000, from), -212);
    EXPECT_EQ(here.receiveCommand(packet, 0, from), -213);
}

}  // namespace
}  // namespace quenor
