#include <gtest/gtest.h>

#include <string>
#include <thread>

#include "base/net/AddressTool.h"
#include "base/net/QNSocket.h"
#include "platform/PollWaker.h"
#include "tests/OwnNamespace.h"

namespace quenor {
namespace {

constexpr int longMs = 20'000;

// A name server on this computer, as the system's look-up knows it.
constexpr char nameServer[] = R"(
file=$(mktemp)
echo nameserver 127.0.0.1 > $file
mount --bind $file /etc/resolv.conf
rm $file
)";

/// The answer to a question for addresses: 10.0.0.7, and none for IPv6.
std::string answerTo(std::string question) {
    constexpr std::size_t headLength = 12;
    const std::size_t nameEnd = question.find('\0', headLength);
    question.resize(nameEnd + 5);  // type and class follow; what comes behind isn't repeated
    const bool isIPv4 = question[nameEnd + 2] == 1;
    question[2] = char(0x81);
    question[3] = char(0x80);
    question[7] = isIPv4;
    question[11] = 0;
    return isIPv4 ? question + std::string("\xC0\x0C\0\1\0\1\0\0\0\x3C\0\4\x0A\0\0\7", 16) : question;
}

}  // namespace

// The server answers only after both callers have gone, and a third one gets what they had asked for.
TEST(HostNameTest, ALookUpEndsWithItsLimitOrByAnotherThread) {
    if (!isInNamespace(nameServer)) return;
    QNSocket server(IPVersion::v4, SocketType::datagram);
    ASSERT_TRUE(server.open() && server.bind({"127.0.0.1", 53}));
    EXPECT_FALSE(resolveAddress("camera.example", IPVersion::v4, 50));

    PollWaker stop;
    std::thread other([&] {
        EXPECT_EQ(server.waitReadable(longMs), 0);
        stop.wake();
    });
    EXPECT_FALSE(resolveAddress("camera.example", IPVersion::v4, -1, &stop));
    other.join();

    std::thread answering([&] {
        char data[512];
        NetAddress from;
        for (int count; (count = server.recvFrom(data, sizeof data, from, -1)) > 0;) {
            const std::string answer = answerTo(std::string(data, std::size_t(count)));
            server.sendTo(answer.data(), int(answer.size()), from);
        }
    });
    EXPECT_EQ(resolveAddress("camera.example", IPVersion::v4, longMs), (Endpoint{"10.0.0.7"}));
    server.interrupt();
    answering.join();
}

}  // namespace quenor
