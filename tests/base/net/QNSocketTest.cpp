/*
 * Tests QNSocket against real peers: a Peer process that runs a shell script for each connection,
 * or a second socket in the same process. ConnectionTest runs each case over plain TCP and over
 * TLS, since time-outs, interrupts and partial transfers have to look the same to the caller.
 * Waits that should succeed get longMs, and those that must be cut short are timed with isQuick().
 * The remaining tests cover connecting, accepting and datagrams.
 */
#include "base/net/QNSocket.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <thread>

#include "base/Settings.h"
#include "base/log/DebugPrinter.h"
#include "platform/Poll.h"
#include "tests/HasIPv6.h"
#include "tests/base/net/Certificates.h"
#include "tests/base/net/Peer.h"

namespace quenor {
namespace {

using std::chrono::milliseconds;
using std::chrono::steady_clock;

constexpr int longMs = 20'000;  // nothing may take that long

// Quick means under a quarter of longMs, 5 seconds: far more than an interrupt needs, yet clearly
// less than a time-out that ran its full length.
bool isQuick(const std::function<void()>& action) {
    const auto begin = steady_clock::now();
    action();
    return steady_clock::now() - begin < milliseconds(longMs / 4);
}

// Asks the system about the bare handle, without waiting. Bytes that the TLS layer has already
// taken in don't show here, unlike in waitReadable().
bool hasData(int handle) {
    PollItem item{handle};
    return pollItems({&item, 1}, 0) == 1;
}

/// Interrupts a socket a little later, from another thread.
class LateInterrupt {
public:
    // The delay gives the caller time to be waiting when the interrupt comes. The socket has to
    // outlive this object, so it is declared first.
    explicit LateInterrupt(QNSocket& socket)
        : thread_([&socket] {
              std::this_thread::sleep_for(milliseconds(100));
              socket.interrupt();
          }) {}
    ~LateInterrupt() { thread_.join(); }

private:
    std::thread thread_;
};

/// A port whose queue is full: connecting to it neither succeeds nor fails.
class DeafPort {
public:
    DeafPort() {
        EXPECT_TRUE(listener_.open() && listener_.bind({"127.0.0.1"}) && listener_.listen(0));
        // The results don't matter: the first call may still get into the queue and the next may
        // time out after 50 ms. What counts is that both stay open and keep the queue full.
        for (QNSocket& caller : callers_) caller.open() && caller.connect(address(), 50);
    }
    Endpoint address() { return *listener_.getLocalAddress(); }

private:
    QNSocket listener_{IPVersion::v4, SocketType::stream};
    QNSocket callers_[2]{{IPVersion::v4, SocketType::stream}, {IPVersion::v4, SocketType::stream}};
};

/// The same behaviour is expected of a plain and of a secured connection.
class ConnectionTest : public testing::TestWithParam<bool> {
protected:
    // settings_ has already loaded the defaults when this runs; the authority is added and loaded
    // again, so that sslConnect() can verify the peer's certificate.
    ConnectionTest() {
        Settings::instance().tlsCaFile = Certificates::instance().authority;
        settings_.apply();
    }
    std::vector<std::string> peer(const std::string& script) const {
        return GetParam() ? Peer::tls(Certificates::instance().device, script) : Peer::plain(script);
    }
    void connect(const Peer& peer) {
        // Opens the socket anew, so a test can call this again after close().
        ASSERT_TRUE(socket_.open());
        ASSERT_TRUE(socket_.connect(peer.address(), longMs));
        ASSERT_TRUE(!GetParam() || socket_.sslConnect());
        ASSERT_EQ(socket_.isSecured(), GetParam());
    }

    // Declared before the socket, so that the socket is gone when the destructor puts the settings
    // back.
    TlsSettings settings_;
    QNSocket socket_{IPVersion::v4, SocketType::stream};
    char data_[64] = {};
};

INSTANTIATE_TEST_SUITE_P(, ConnectionTest, testing::Bool(),
                         [](const auto& test) { return test.param ? "Tls" : "Plain"; });

TEST_P(ConnectionTest, TimeOutsBetweenPiecesLoseNothing) {
    // The script prints a word and then waits for a line, so the test decides when the next piece
    // comes.
    const Peer peer(this->peer("printf one; read go; printf two; read go; printf three; read go"));
    connect(peer);
    std::string text;
    for (const std::string whole : {"one", "onetwo", "onetwothree"}) {
        while (text.size() < whole.size()) {
            // A word may arrive in parts, hence the loop up to the expected length.
            const int count = socket_.recv(data_, sizeof data_, longMs);
            ASSERT_GT(count, 0);
            text.append(data_, std::size_t(count));
        }
        EXPECT_EQ(text, whole);
        // Nothing can come now, because the script waits for the newline sent below. The time-out
        // must not harm the connection, which over TLS also means leaving the session intact.
        EXPECT_EQ(socket_.recv(data_, sizeof data_, 100), QNSocket::timedOut);
        EXPECT_EQ(socket_.send("\n", 1, longMs), 1);
    }
    // After the third newline the script ends, and the closed connection is reported as a failure.
    EXPECT_EQ(socket_.recv(data_, sizeof data_, longMs), QNSocket::failed);
}

TEST_P(ConnectionTest, OtherThreadEndsAReceiveForGood) {
    const Peer peer(this->peer("sleep 30"));
    connect(peer);
    const LateInterrupt interrupt(socket_);
    EXPECT_TRUE(isQuick([&] { EXPECT_EQ(socket_.recv(data_, sizeof data_), QNSocket::failed); }));
    // The interrupt is not used up by the call it ended: a later receive fails at once as well.
    EXPECT_TRUE(isQuick([&] { EXPECT_EQ(socket_.recv(data_, sizeof data_, longMs), QNSocket::failed); }));
}

TEST_P(ConnectionTest, WouldBlockKillsNothing) {
    // The backslashes carry the quotes past socat to the shell, where they keep < and > from being
    // taken as redirections.
    const Peer peer(this->peer("read line; printf \\\"<$line>\\\"; sleep 30"));
    connect(peer);
    ASSERT_TRUE(socket_.setNonBlocking(true));
    EXPECT_EQ(socket_.recv(data_, sizeof data_), QNSocket::wouldBlock);
    EXPECT_EQ(socket_.send("hello\n", 6, 1000), 6);
    // A call with a time-out waits even though the socket is non-blocking; only the one without a
    // time-out returned wouldBlock. "<hello>" has 7 characters.
    EXPECT_EQ(socket_.recv(data_, sizeof data_, longMs), 7);
    // Comparing as a string works because data_ starts as zeros and is longer than the answer.
    EXPECT_STREQ(data_, "<hello>");
}

TEST_P(ConnectionTest, AWaitSeesWhatTheLastReadLeft) {
    const Peer peer(this->peer("printf ab; sleep 30"));
    connect(peer);
    EXPECT_EQ(socket_.waitReadable(longMs), 0);
    EXPECT_EQ(socket_.recv(data_, 1, longMs), 1);
    // Over TLS the first read has taken both bytes off the connection and "b" lies decrypted in
    // the library. A wait that looked only at the handle would time out here.
    EXPECT_EQ(socket_.waitReadable(0), 0);
    EXPECT_EQ(socket_.recv(data_, 1, longMs), 1);
    EXPECT_EQ(socket_.waitReadable(0), QNSocket::timedOut);
}

TEST_P(ConnectionTest, SendingMuchGivesAnEchoOfAllOfIt) {
    const Peer peer(this->peer("cat"));
    connect(peer);
    // The text built below consists of its own offsets, "0,2,4,6,8,10,13,", so a lost, repeated or
    // swapped piece changes it.
    std::string sent, received;
    while (sent.size() < 1'000'000) sent += std::to_string(sent.size()) + ',';
    // One thread at a time: pieces small enough for the buffers on the way.
    for (std::size_t at = 0; at < sent.size(); at += 100'000) {
        // The last piece is shorter, as the text runs a few bytes past a million.
        const int length = int(std::min<std::size_t>(100'000, sent.size() - at));
        ASSERT_EQ(socket_.send(sent.data() + at, length, longMs), length);
        while (received.size() < at + std::size_t(length)) {
            char piece[20'000];
            const int count = socket_.recv(piece, sizeof piece, longMs);
            ASSERT_GT(count, 0);
            received.append(piece, std::size_t(count));
        }
    }
    // EXPECT_EQ would print both texts in full when they differ.
    EXPECT_TRUE(sent == received);
}

TEST_P(ConnectionTest, OneThreadSendsWhileAnotherReceives) {
    const Peer peer(this->peer("cat"));
    connect(peer);
    std::string sent, received;
    while (sent.size() < 20'000'000) sent += std::to_string(sent.size()) + ',';
    // 20 MB are far more than the buffers on the way hold, so this send can finish only while the
    // other thread keeps receiving on the same socket.
    std::thread sender([&] { EXPECT_EQ(socket_.send(sent.data(), int(sent.size()), longMs), int(sent.size())); });
    char piece[20'000];
    while (received.size() < sent.size()) {
        const int count = socket_.recv(piece, sizeof piece, longMs);
        // Leaves the loop instead of the test: returning here would destroy a thread that hasn't
        // been joined, which ends the process.
        if (count <= 0) break;
        received.append(piece, std::size_t(count));
    }
    sender.join();
    EXPECT_TRUE(sent == received) << received.size();
}

TEST_P(ConnectionTest, OtherThreadClosesUnderASendAndAReceive) {
    const Peer peer(this->peer("sleep 30"));
    const std::string block(32 << 20, 'x');  // more than the system takes while nobody reads
    for (int round = 0; round < 10; ++round) {
        connect(peer);
        // Depending on when the close hits it, the send returns a partial count or a failure, but
        // never the full length. It has no time-out, so only the close can end it.
        std::thread sender([&] { EXPECT_LT(socket_.send(block.data(), int(block.size()), -1), int(block.size())); });
        std::thread receiver([&] { EXPECT_EQ(socket_.recv(data_, sizeof data_), QNSocket::failed); });
        if (round % 2 == 0) std::this_thread::sleep_for(milliseconds(10));  // both wait, or have hardly begun
        socket_.close();
        sender.join();
        receiver.join();
        // Once both calls have returned, the handle has to be given up; the next round opens the
        // same socket again.
        EXPECT_LT(socket_.getHandle(), 0);
    }
}

// Who waits on the handle itself relies on it.
TEST_P(ConnectionTest, AShortReadLeavesNothingThatTheHandleDoesNotShow) {
    // A TLS record holds up to 16384 bytes, so reads of 10000 cut records in two and leave a rest
    // in the library, for example 6384 bytes for the following read.
    const Peer peer(this->peer("head -c 300000 /dev/zero; sleep 30"));
    connect(peer);
    for (int received = 0; received < 300'000;) {
        char piece[10'000];
        const int count = socket_.recv(piece, sizeof piece, longMs);
        ASSERT_GT(count, 0);
        received += count;
        const bool isShort = count < int(sizeof piece);
        // A read that filled the buffer proves nothing. After a short one, either nothing is
        // waiting or the handle itself shows it. The order of the two questions matters: data that
        // arrives in between can only make the handle show it.
        EXPECT_TRUE(!isShort || socket_.waitReadable(0) != 0 || hasData(socket_.getHandle()));
    }
}

TEST_P(ConnectionTest, AFullPeerEndsASendWithItsTimeOutAndTheRestFollowsLater) {
    // 32 << 20 is 33,554,432 bytes, more than the buffers take while the peer sleeps for a second.
    const int length = 32 << 20;
    const std::string block(length, 'x');
    const Peer peer(this->peer("sleep 1; wc -c; sleep 30"));
    connect(peer);
    int sent = socket_.send(block.data(), length, 300);
    // A time-out after part of the data gives the count sent so far, not a failure, so the caller
    // knows where to go on.
    ASSERT_GT(sent, 0);
    ASSERT_LT(sent, length);
    // The loop below fills whatever room is left until the socket reports wouldBlock, which must
    // not count as a failure either.
    int count;
    while ((count = socket_.sendNonBlocking(block.data() + sent, length - sent)) > 0) sent += count;
    ASSERT_EQ(count, QNSocket::wouldBlock);
    // The peer starts to read after its sleep, so the rest goes through from exactly where the
    // last call stopped.
    EXPECT_EQ(socket_.send(block.data() + sent, length - sent, longMs), length - sent);
}

TEST_P(ConnectionTest, SendingToAPeerThatHasGoneFailsAndRaisesNoSignal) {
    Peer peer(this->peer("sleep 30"));
    connect(peer);
    peer.end();
    int count = 0;
    // The first sends may still succeed, since the system takes a byte before it learns that the
    // peer is gone. The loop allows about a second for that. A SIGPIPE would by default end the
    // whole test program.
    for (int i = 0; i < 100 && count >= 0; ++i) {
        count = socket_.send("x", 1, 1000);
        std::this_thread::sleep_for(milliseconds(10));
    }
    EXPECT_EQ(count, QNSocket::failed);
}

TEST(QNSocketTest, ConnectEndsWithItsTimeOutAndTheSocketWorksAfterOpening) {
    DeafPort port;
    const Peer peer(Peer::plain("sleep 30"));
    QNSocket socket(IPVersion::v4, SocketType::stream);
    ASSERT_TRUE(socket.open());
    EXPECT_TRUE(isQuick([&] { EXPECT_FALSE(socket.connect(port.address(), 200)); }));
    // After a time-out the socket refuses even a peer that would answer, and sending fails too;
    // only open() makes it usable again.
    EXPECT_FALSE(socket.connect(peer.address(), 1000));
    EXPECT_EQ(socket.send("x", 1, 1000), QNSocket::failed);
    ASSERT_TRUE(socket.open());
    EXPECT_TRUE(socket.connect(peer.address(), longMs));
    EXPECT_EQ(socket.getAddress(), peer.address());
}

TEST(QNSocketTest, OtherThreadEndsAConnectAndTheNextOnesUntilResumed) {
    DeafPort port;
    QNSocket socket(IPVersion::v4, SocketType::stream);
    ASSERT_TRUE(socket.open());
    const LateInterrupt interrupt(socket);
    EXPECT_TRUE(isQuick([&] { EXPECT_FALSE(socket.connect(port.address(), longMs)); }));
    // Opening again doesn't lift the interrupt. The next connect has no time-out of its own and
    // would hang if it did; resume() is what clears it.
    ASSERT_TRUE(socket.open());
    EXPECT_TRUE(isQuick([&] { EXPECT_FALSE(socket.connect(port.address())); }));
    socket.resume();
    ASSERT_TRUE(socket.open());
    const Peer peer(Peer::plain("sleep 30"));
    EXPECT_TRUE(socket.connect(peer.address(), longMs));
}

TEST(QNSocketTest, RefusedConnectFailsAtOnceAndIsReportedOnce) {
    // Static, because the sink below is a lambda without captures and can reach only such a
    // variable. It is cleared first in case the test is repeated in one process.
    static std::string printed;
    printed.clear();
    DebugPrintSettings::instance().setLevel(1);
    DebugPrintSettings::instance().setSink([](const char* text) { printed += text; });
    QNSocket socket(IPVersion::v4, SocketType::stream);
    ASSERT_TRUE(socket.open());
    EXPECT_TRUE(isQuick([&] { EXPECT_FALSE(socket.connect({"127.0.0.1", 1}, longMs)); }));
    // This failure follows from the first and must print nothing more. The sink is still set here,
    // so the count of one line at the end covers it.
    EXPECT_EQ(socket.send("x", 1, 1000), QNSocket::failed);
    // The printer's settings are shared by the process, so they are put back before the checks.
    DebugPrintSettings::instance().setSink(nullptr);
    DebugPrintSettings::instance().setLevel(0);
    // 111 is the number of ECONNREFUSED on Linux.
    EXPECT_TRUE(printed.starts_with("socket error!! errorno=111(Connection refused),func=connect,pid=")) << printed;
    EXPECT_EQ(std::ranges::count(printed, '\n'), 1) << printed;
}

TEST(QNSocketTest, EmptyAndForeignAddressesAreNoAddresses) {
    for (const SocketType type : {SocketType::stream, SocketType::datagram}) {
        QNSocket socket(IPVersion::v4, type);
        ASSERT_TRUE(socket.open());
        EXPECT_FALSE(socket.bind({}));
        // An IPv6 address on an IPv4 socket is refused, just like an empty one.
        EXPECT_FALSE(socket.bind({"::1", 0, IPVersion::v6}));
        EXPECT_FALSE(socket.connect({"", 80}, 100));
        EXPECT_EQ(socket.sendTo("x", 1, {"", 80}), QNSocket::failed);
        EXPECT_FALSE(socket.joinMulticastGroup({"234.5.6.7", 31001}, ""));
        // None of the refused calls may have spoilt the socket: it can still be bound.
        EXPECT_TRUE(socket.bind(Endpoint::any(IPVersion::v4)));
    }
}

class AcceptTest : public testing::TestWithParam<IPVersion> {
protected:
    void SetUp() override {
        // Skipping in SetUp() keeps the body of the test from running.
        if (GetParam() == IPVersion::v6 && !hasIPv6()) GTEST_SKIP() << "no IPv6 here";
    }
};
INSTANTIATE_TEST_SUITE_P(, AcceptTest, testing::Values(IPVersion::v4, IPVersion::v6),
                         [](const auto& test) { return test.param == IPVersion::v6 ? "IPv6" : "IPv4"; });

TEST_P(AcceptTest, GivesTheCallersConnection) {
    const IPVersion version = GetParam();
    QNSocket listener(version, SocketType::stream), caller(version, SocketType::stream);
    QNSocket connection(version, SocketType::stream);
    ASSERT_TRUE(listener.open() && listener.setReuseAddress(true));
    // Port 0 lets the system choose; the caller learns the port from getLocalAddress().
    ASSERT_TRUE(listener.bind({version == IPVersion::v6 ? "::1" : "127.0.0.1", 0, version}) && listener.listen(5));
    EXPECT_EQ(listener.accept(connection, 50), QNSocket::timedOut);
    ASSERT_TRUE(caller.open() && caller.connect(*listener.getLocalAddress(), longMs));
    ASSERT_EQ(listener.accept(connection, longMs), 0);
    // The accepted connection's address is that of the caller, not the listener's own.
    EXPECT_EQ(connection.getAddress(), *caller.getLocalAddress());
    EXPECT_EQ(caller.send("hi", 2, longMs), 2);
    char data[8];
    EXPECT_EQ(connection.recv(data, sizeof data, longMs), 2);

    const LateInterrupt interrupt(listener);
    // Without a time-out only the interrupt can end this accept.
    EXPECT_TRUE(isQuick([&] { EXPECT_EQ(listener.accept(connection, -1), QNSocket::failed); }));
}

TEST_P(AcceptTest, DatagramsCarryTheirSenderAndOversizeOnesAreDropped) {
    const IPVersion version = GetParam();
    QNSocket receiver(version, SocketType::datagram), sender(version, SocketType::datagram);
    const Endpoint local{version == IPVersion::v6 ? "::1" : "127.0.0.1", 0, version};
    ASSERT_TRUE(receiver.open() && receiver.bind(local) && sender.open() && sender.bind(local));
    const Endpoint to = *receiver.getLocalAddress();
    char data[4];
    Endpoint from;
    // Nothing has been sent yet, so the wait runs out.
    EXPECT_EQ(receiver.recvFrom(data, sizeof data, &from, 50), QNSocket::timedOut);
    EXPECT_EQ(sender.sendTo("12345", 5, to), 5);
    EXPECT_EQ(sender.sendTo("1234", 4, to), 4);
    // The datagram of 5 bytes doesn't fit into 4. It is reported as a failure instead of being
    // cut, and it is used up, so the next call gets the one of 4 bytes that was sent after it.
    EXPECT_EQ(receiver.recvFrom(data, sizeof data, &from, longMs), QNSocket::failed);
    EXPECT_EQ(receiver.recvFrom(data, sizeof data, &from, longMs), 4);
    EXPECT_EQ(from, *sender.getLocalAddress());

    NetAddress back;
    EXPECT_EQ(sender.sendTo("12", 2, to), 2);
    // This form keeps the sender as a NetAddress, which can be passed straight back to sendTo()
    // for the answer.
    ASSERT_EQ(receiver.recvFrom(data, sizeof data, back, longMs), 2);
    EXPECT_EQ(receiver.sendTo("34", 2, back), 2) << "without a text in between";
    EXPECT_EQ(sender.recvFrom(data, sizeof data, &from, longMs), 2);
    EXPECT_EQ(from, to);

    const LateInterrupt interrupt(receiver);
    EXPECT_TRUE(isQuick([&] { EXPECT_EQ(receiver.recvFrom(data, sizeof data, &from, -1), QNSocket::failed); }));
}

}  // namespace
}  // namespace quenor
