/*
 * Tests TLS on QNSocket against a device played by another process, or by a second thread where
 * the socket is the one that accepts. The choices live in the one Settings instance, and take
 * effect for the sockets when TlsSettings applies them, so each test sets its values first, then
 * applies, then connects. The tests cover whom a connection trusts, how a handshake ends when the
 * other side is silent, how sessions resume, and how reads and writes behave when TLS has data of
 * its own or no room.
 */
#include <gtest/gtest.h>
#include <sys/ioctl.h>

#include <chrono>
#include <thread>

#include "base/Settings.h"
#include "base/net/QNSocket.h"
#include "tests/base/net/Certificates.h"
#include "tests/base/net/Peer.h"

namespace quenor {
namespace {

using std::chrono::milliseconds;
using std::chrono::steady_clock;

const Certificates& certificates() { return Certificates::instance(); }

bool connects(const Peer& peer, int timeoutMs = 20'000) {
    QNSocket socket(IPVersion::v4, SocketType::stream);
    // The handshake is given no limit of its own; it goes by the one passed to this connect.
    EXPECT_TRUE(socket.open() && socket.connect(peer.address(), timeoutMs));
    return socket.sslConnect();
}

// One choice of settings and whether the device is then accepted. The choice is a plain function
// pointer, so its lambda can't capture anything.
struct Trust {
    const char* name;
    void (*choose)(Settings& settings);
    bool accepted;
};

class TrustTest : public testing::TestWithParam<Trust> {};

// With nothing chosen the device is refused, and so it is when the authority's file is missing: a
// wrong path must not switch the check off. In "ItsFingerprint" the matching value comes second,
// so one match anywhere in the list is enough. An empty entry matches nothing.
INSTANTIATE_TEST_SUITE_P(
    , TrustTest,
    testing::Values(Trust{"NothingChosen", [](Settings&) {}, false},
                    Trust{"ItsAuthority", [](Settings& s) { s.tlsCaFile = certificates().authority; }, true},
                    Trust{"AnotherAuthority", [](Settings& s) { s.tlsCaFile = certificates().otherAuthority; }, false},
                    Trust{"MissingAuthorityFile", [](Settings& s) { s.tlsCaFile = "/nowhere/ca.pem"; }, false},
                    Trust{"ItsFingerprint",
                          [](Settings& s) {
                              s.tlsFingerprints = {"00", certificates().deviceFingerprint};
                          },
                          true},
                    Trust{"AnotherFingerprint",
                          [](Settings& s) {
                              s.tlsFingerprints = {std::string(64, '0'), ""};
                          },
                          false},
                    Trust{"NoCheck", [](Settings& s) { s.tlsCheckPeer = false; }, true}),
    [](const auto& test) { return test.param.name; });

TEST_P(TrustTest, DecidesWhetherADeviceIsAccepted) {
    TlsSettings settings;
    GetParam().choose(Settings::instance());
    settings.apply();
    const Peer device(Peer::tlsServer(certificates().device));
    EXPECT_EQ(connects(device), GetParam().accepted);
}

TEST(TlsTest, OldVersionsNeedTheirSetting) {
    TlsSettings settings;
    Settings::instance().tlsCaFile = certificates().authority;
    settings.apply();
    // The security level 0 lets the server itself speak TLS 1.1, which newer OpenSSL refuses at
    // its usual level. So the first failure is due to our side, and the second attempt can
    // succeed.
    const Peer device(Peer::tlsServer(certificates().device, {"-tls1_1", "-cipher", "DEFAULT:@SECLEVEL=0"}));
    EXPECT_FALSE(connects(device));
    Settings::instance().tlsOldDevices = true;
    settings.apply();
    EXPECT_TRUE(connects(device));
}

TEST(TlsTest, ASilentPeerEndsTheHandshakeWithTheLimitOfTheConnect) {
    TlsSettings settings;
    const Peer silent(Peer::plain("sleep 30"));
    const auto begin = steady_clock::now();
    // The TCP connection stands at once, and the time passes in the handshake. The lower bound
    // below shows that it did wait and did not fail for another reason.
    EXPECT_FALSE(connects(silent, 300));
    EXPECT_GE(steady_clock::now() - begin, milliseconds(300));
    EXPECT_LT(steady_clock::now() - begin, milliseconds(5000));
}

TEST(TlsTest, AnotherThreadEndsAHandshake) {
    TlsSettings settings;
    const Peer silent(Peer::plain("sleep 30"));
    QNSocket socket(IPVersion::v4, SocketType::stream);
    // The limit of 20 seconds is far above the 5 allowed below, so just the interrupt can end the
    // handshake in time.
    ASSERT_TRUE(socket.open() && socket.connect(silent.address(), 20'000));
    std::thread other([&] {
        std::this_thread::sleep_for(milliseconds(100));
        socket.interrupt();
    });
    const auto begin = steady_clock::now();
    EXPECT_FALSE(socket.sslConnect());
    EXPECT_LT(steady_clock::now() - begin, milliseconds(5000));
    other.join();
}

TEST(TlsTest, ANewConnectionResumesTheSessionOfTheDevice) {
    for (const char* version : {"-tls1_2", "-tls1_3"}) {
        TlsSettings settings;
        Settings::instance().tlsCaFile = certificates().authority;
        settings.apply();
        Peer device(Peer::tlsServer(certificates().device, {version}));
        device.type("hello\n");  // comes over the first connection, behind what resumes its session
        QNSocket first(IPVersion::v4, SocketType::stream), next(IPVersion::v4, SocketType::stream);
        ASSERT_TRUE(first.open() && first.connect(device.address(), 20'000) && first.sslConnect());
        char data[8];
        // In TLS 1.3 what resumes a session comes after the handshake and is taken in by a read.
        // Without this one the first connection would close with nothing to offer the next.
        EXPECT_EQ(first.recv(data, sizeof data, 20'000), 6);
        first.close();
        ASSERT_TRUE(next.open() && next.connect(device.address(), 20'000) && next.sslConnect());
        EXPECT_TRUE(device.hasPrinted("Reused session-id")) << version;
    }
}

// The bytes that wait in the system and that no read has fetched yet, still encrypted. Asking
// takes nothing away.
int countBytes(const QNSocket& socket) {
    int count = 0;
    ioctl(socket.getHandle(), FIONREAD, &count);
    return count;
}

/// What is nothing but TLS could hold a read for as long as the other side likes.
TEST(TlsTest, AReadWithoutTimeTakesOnlySomeOfWhatTlsSaysByItself) {
    TlsSettings settings;
    Settings::instance().tlsCaFile = certificates().authority;
    settings.apply();
    Peer device(Peer::tlsServer(certificates().device, {"-tls1_3", "-num_tickets", "1000"}));
    device.type("hello\n");
    QNSocket socket(IPVersion::v4, SocketType::stream);
    ASSERT_TRUE(socket.open() && socket.connect(device.address(), 20'000) && socket.sslConnect());
    // Ends when two looks 50 ms apart find the same count and it isn't 0. An unchanged 0 means
    // that nothing has come yet.
    for (int before = 0, now; (now = countBytes(socket)) != before || now == 0; before = now) {
        std::this_thread::sleep_for(milliseconds(50));  // until all has come
    }
    char data[8];
    // Starts at 1 to include the read that succeeds. More than 5 therefore means at least five
    // that returned without data, each after a part of the thousand tickets.
    int reads = 1;
    for (; socket.recv(data, sizeof data, 0) == QNSocket::timedOut; ++reads) socket.waitReadable(20'000);
    EXPECT_EQ(std::string(data, 6), "hello\n");
    // A single read that worked through all the tickets would give 1 here.
    EXPECT_GT(reads, 5);
}

TEST(TlsTest, ASessionFromBeforeAReloadDoesNotPassTheCheck) {
    TlsSettings settings;
    Settings::instance().tlsCheckPeer = false;
    settings.apply();
    const Peer device(Peer::tlsServer(certificates().device, {"-tls1_2"}));
    {
        // TLS 1.2 has its session complete with the handshake, so this connection leaves one
        // behind without a read. It was made with no check of the device.
        QNSocket socket(IPVersion::v4, SocketType::stream);
        ASSERT_TRUE(socket.open() && socket.connect(device.address(), 20'000) && socket.sslConnect());
        Settings::instance().tlsCheckPeer = true;
        settings.apply();
    }
    // No authority and no fingerprint is chosen, so a full check must refuse the device. Resuming
    // the old session would skip that check and let it in.
    EXPECT_FALSE(connects(device));
}

TEST(TlsTest, AcceptsConnectionsWithTheCertificateOfTheSettings) {
    TlsSettings settings;
    QNSocket listener(IPVersion::v4, SocketType::stream);
    ASSERT_TRUE(listener.open() && listener.bind({"127.0.0.1"}) && listener.listen(5));
    const Endpoint address = *listener.getLocalAddress();

    // The first round has no certificate and must fail at both ends; the second has one, with a
    // key that needs its password. The listener stays the same, so new settings reach connections
    // accepted later.
    for (const bool ready : {false, true}) {
        if (ready) {
            Settings::instance().tlsCertificateFile = certificates().device;
            Settings::instance().tlsKeyFile = certificates().lockedKey;
            Settings::instance().tlsKeyPassword = "pass word";
            Settings::instance().tlsCaFile = certificates().authority;
            settings.apply();
        }
        // A handshake needs both ends at work at the same time, hence the thread. It is joined
        // within the round, since it refers to the round's variables.
        std::thread client([&] {
            QNSocket socket(IPVersion::v4, SocketType::stream);
            EXPECT_TRUE(socket.open() && socket.connect(address, 20'000));
            EXPECT_EQ(socket.sslConnect(), ready);
            EXPECT_EQ(socket.send("hello", 5, 1000) == 5, ready);
        });
        QNSocket connection(IPVersion::v4, SocketType::stream);
        EXPECT_EQ(listener.accept(connection, 20'000), 0);
        EXPECT_EQ(connection.sslAccept(20'000), ready);
        char data[8];
        // After a failed handshake the socket must not fall back to reading plain bytes.
        EXPECT_EQ(connection.recv(data, sizeof data, 20'000), ready ? 5 : QNSocket::failed);
        connection.close();
        client.join();
    }
}

TEST(TlsTest, ASilentCallerEndsAnAcceptWithItsTimeOut) {
    TlsSettings settings;
    Settings::instance().tlsCertificateFile = Settings::instance().tlsKeyFile = certificates().device;
    settings.apply();
    QNSocket listener(IPVersion::v4, SocketType::stream), caller(IPVersion::v4, SocketType::stream);
    QNSocket connection(IPVersion::v4, SocketType::stream);
    ASSERT_TRUE(listener.open() && listener.bind({"127.0.0.1"}) && listener.listen(5));
    ASSERT_TRUE(caller.open() && caller.connect(*listener.getLocalAddress(), 1000));
    // Accepting needs just the TCP connection, so it succeeds. The caller says nothing more, and
    // the wait falls to the handshake below.
    ASSERT_EQ(listener.accept(connection, 20'000), 0);
    const auto begin = steady_clock::now();
    EXPECT_FALSE(connection.sslAccept(200));
    EXPECT_LT(steady_clock::now() - begin, milliseconds(5000));
}

TEST(TlsTest, AMessageThatHasRoomIsSentAtOnce) {
    TlsSettings settings;
    Settings::instance().tlsCaFile = certificates().authority;
    settings.apply();
    const Peer device(Peer::tls(certificates().device, "cat > /dev/null"));
    QNSocket socket(IPVersion::v4, SocketType::stream);
    ASSERT_TRUE(socket.open() && socket.connect(device.address(), 20'000) && socket.sslConnect());
    ASSERT_TRUE(socket.setSendBufferSize(1 << 20));
    // More than the 16,384 bytes that one TLS record can hold, so it takes four of them. The call
    // must go on after the first and return the whole size.
    const std::string picture(60'000, 'x');
    EXPECT_EQ(socket.sendNonBlocking(picture.data(), int(picture.size())), int(picture.size()));
}

TEST(TlsTest, AMessageThatFoundNoRoomIsNotSentInPlaceOfTheNext) {
    TlsSettings settings;
    Settings::instance().tlsCaFile = certificates().authority;
    settings.apply();
    const Peer device(Peer::tls(certificates().device, "sleep 1; tr -d x"));
    QNSocket socket(IPVersion::v4, SocketType::stream);
    ASSERT_TRUE(socket.open() && socket.connect(device.address(), 20'000) && socket.sslConnect());
    const std::string first(1000, 'x'), next(1000, 'y');
    while (socket.sendNonBlocking(first.data(), 1000) > 0) continue;
    // TLS may already have encrypted the message that found no room, and those bytes must go out
    // before any others. Another message in its place is refused, and repeating the first clears
    // the way for the next.
    EXPECT_EQ(socket.send(next.data(), 1000, 20'000), QNSocket::failed);
    EXPECT_EQ(socket.send(first.data(), 1000, 20'000), 1000);
    EXPECT_EQ(socket.send(next.data(), 1000, 20'000), 1000);
}

}  // namespace
}  // namespace quenor
