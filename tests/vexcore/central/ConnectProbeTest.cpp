/*
 * Checks that a ConnectProbe can tell whether a peer takes TCP connections: its handle is polled,
 * then isAccepted() gives the outcome. A negative handle is an error code instead.
 */
#include "vexcore/central/ConnectProbe.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include "base/net/QNSocket.h"
#include "platform/Poll.h"
#include "tests/HasIPv6.h"

namespace vexcore {
namespace {

bool isAccepted(const quenor::Endpoint& peer) {
    const ConnectProbe probe(peer);
    // A refused connection ends the wait as well, so being ready is not enough and isAccepted()
    // has to decide.
    quenor::PollItem item{probe.getHandle(), true};
    return probe.getHandle() >= 0 && quenor::pollItems({&item, 1}, 3000) == 1 && probe.isAccepted();
}

TEST(ConnectProbe, TellsAnOpenPortFromAClosedOne) {
    for (const char* address : {"127.0.0.1", "::1"}) {
        const auto version = quenor::Endpoint::parse(address)->version;
        if (version == quenor::IPVersion::v6 && !quenor::hasIPv6()) continue;
        quenor::QNSocket listener(version, quenor::SocketType::stream);
        ASSERT_TRUE(listener.open() && listener.bind({address, 0, version}) && listener.listen(1));
        const quenor::Endpoint peer = *listener.getLocalAddress();
        EXPECT_TRUE(isAccepted(peer));
        listener.close();
        EXPECT_FALSE(isAccepted(peer));
    }
}

TEST(ConnectProbe, TellsWhyItCannotAsk) {
    EXPECT_EQ(ConnectProbe({"", 80}).getHandle(), -204);
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    // Lowers just the soft limit, so that the old one can be restored below.
    const rlimit none{0, limit.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
    EXPECT_EQ(ConnectProbe({"127.0.0.1", 80}).getHandle(), -202);
    setrlimit(RLIMIT_NOFILE, &limit);
}

}  // namespace
}  // namespace vexcore
