/*
 * Runs searchers against simulated cameras and checks what their listeners are told, written as
 * the device's id and its address. NearDevice sends from a network namespace of its own and hears
 * the questions that searchers put to the group; Told collects the reports. In the tests that wait
 * for a report, the listener is set before start(), and the device mostly waits for a question
 * before it speaks, since a datagram sent before the searcher listens would be lost. Each body
 * runs only where isInNamespace() returns true, because the tests change adapters, ports and
 * limits.
 */
#include "vexcore/CMSDeviceSearcher.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <atomic>
#include <filesystem>
#include <future>
#include <iterator>
#include <optional>
#include <thread>

#include "platform/Process.h"
#include "tests/Await.h"
#include "tests/vexcore/central/Announcements.h"
#include "tests/vexcore/central/NearDevice.h"
#include "tests/vexcore/central/Told.h"
#include "vexcore/CMSDeviceSearcherEx.h"
#include "vexcore/protocol/CommandDatagram.h"

using quenor::Endpoint;
using quenor::isInNamespace;
using quenor::twoNetworks;
using testing::Contains;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace vexcore {

TEST(CMSDeviceSearcherTest, ReportsDevicesBehindEveryAdapterHoweverTheyTalk) {
    if (!isInNamespace(twoNetworks)) return;
    Told told;
    // The first device is host 128 of network 0, by NearDevice's default; the second is host 140
    // of network 1. The differing host numbers show in the reports which adapter each one came
    // through.
    NearDevice first(0), second(1, 140);
    CMSDeviceSearcher searcher, another;
    searcher.setDeviceSearcherListener(&told);
    ASSERT_EQ(searcher.start(), 0);
    // A searcher that is already running refuses a second start() with -11 and goes on working, as
    // the rest of the test shows.
    EXPECT_EQ(searcher.start(), -11);
    ASSERT_EQ(another.start(), 0) << "they share the ports";

    Endpoint asker;
    const std::string question = CommandDatagram::write(buildCommand(21, ""));
    EXPECT_EQ(second.hearGroup(&asker), question);
    EXPECT_EQ(first.hearGroup(), question);
    // This goes to the address and port the question came from, so the socket that asks must be
    // listened to as well, not just the two fixed ports.
    second.tell(inBytes("ANSWER"), asker);
    // None of these may lead to a report: one is long, one is unreadable as a command, and the
    // last is a searcher's own question coming back. The match on exactly four reports below would
    // fail otherwise.
    for (const std::string& junk : {std::string(5000, '\xFF'), std::string(100, 'x'), question}) {
        first.tellAll(junk);
    }
    first.tellAll(inXml("GROUP"));
    first.tellAll(CommandDatagram::write(withNetwork("FRAMED")), 31001);
    // Sent to the host's own address instead of the group, and to the fixed port instead of the
    // one that asked.
    second.tell(inBytes("STRAIGHT"), {"10.1.1.1", 31002});
    EXPECT_THAT(told.take(4), UnorderedElementsAre("ANSWER 10.1.1.140", "GROUP 10.1.0.128", "FRAMED 10.1.0.128",
                                                   "STRAIGHT 10.1.1.140"));
    // Both searchers listen on the same ports, so stopping one must leave the other's reception as
    // it was.
    another.stop();
    first.tellAll(inXml("LATER"));
    EXPECT_THAT(told.take(1), ElementsAre("LATER 10.1.0.128"));
}

// Races start() and stop() against a steady stream of announcements. Since stop() is called from
// outside the listener here, the next start() must succeed at once; the -11 tolerated in
// ItsListenerMayStopItAndEndIt would fail this test.
TEST(CMSDeviceSearcherTest, MayBeginAnewWhileADeviceIsHeard) {
    if (!isInNamespace(twoNetworks)) return;
    std::string cameras;
    // Two hundred entries make each announcement long to read, which makes it likelier that a
    // stop() falls into the middle of one.
    for (int count = 0; count < 200; ++count) cameras += "<CameraDevice/>";
    NearDevice device(0);
    CMSDeviceSearcher searcher, another;
    ASSERT_EQ(another.start(), 0);  // so that the groups are heard all the time
    std::atomic<bool> isOver{false};
    std::thread talking([&] {
        while (!isOver)
            device.tellAll(inXml("ONE", "Gate", 30001, "<CameraDevcieList>" + cameras + "</CameraDevcieList>"));
    });
    for (int times = 0; times < 2000; ++times) {
        ASSERT_EQ(searcher.start(), 0);
        searcher.stop();
    }
    // Must come before join(), as the thread loops until it sees the flag.
    isOver = true;
    talking.join();
}

TEST(CMSDeviceSearcherTest, ReportsADeviceWithAllThatItHasSaid) {
    if (!isInNamespace(twoNetworks)) return;
    /// Keeps the last report.
    struct Last : IDeviceSearcherListener {
        int onDeviceFound(const NetVideoDeviceInfo& device) override {
            // The report comes on another thread than the test's, hence the lock. The copy is
            // stored before told hears of it, so once take() has returned, last already holds that
            // report.
            const std::lock_guard guard(mutex);
            last = device;
            return told.onDeviceFound(device);
        }
        Told told;
        std::mutex mutex;
        NetVideoDeviceInfo last;
    } listener;
    NearDevice device(0);
    CMSDeviceSearcher searcher;
    searcher.setDeviceSearcherListener(&listener);
    ASSERT_EQ(searcher.start(), 0);
    // The order matters: the checks below look at the report for the second form, which must still
    // carry the model and mask learnt from the first. Taking one report per form keeps the two
    // apart.
    for (const std::string& form : {withNetwork("ONE"), inBytes("ONE")}) {
        device.tellAll(form);
        ASSERT_THAT(listener.told.take(1), ElementsAre("ONE 10.1.0.128"));
    }
    const std::lock_guard guard(listener.mutex);
    EXPECT_STREQ(listener.last.getProductModel(), "Dome 4") << "only the first form has it";
    EXPECT_STREQ(listener.last.getSubnetMask(), "255.255.0.0");
    EXPECT_EQ(listener.last.getHttpPort(), 80) << "only the second form has it";
}

TEST(CMSDeviceSearcherTest, SaysWhenAnotherProgramKeepsThePorts) {
    if (!isInNamespace("")) return;
    quenor::QNSocket other(quenor::IPVersion::v4, quenor::SocketType::datagram);
    // Bound without setReuseAddress(), so the port can't be shared and start() fails with -203.
    // The failure must leave the searcher able to start once the port is free.
    ASSERT_TRUE(other.open() && other.bind(Endpoint::any(quenor::IPVersion::v4, 31002)));
    CMSDeviceSearcher searcher;
    EXPECT_EQ(searcher.start(), -203);
    other.close();
    EXPECT_EQ(searcher.start(), 0);
}

TEST(CMSDeviceSearcherTest, GetsTheAnswersToItsQuestionsWhileAnotherProgramSearches) {
    if (!isInNamespace(twoNetworks)) return;
    Told told;
    NearDevice device(0);
    CMSDeviceSearcher searcher, another;
    searcher.setDeviceSearcherListener(&told);
    ASSERT_EQ(searcher.start(), 0);
    // Takes the searcher's first question off the device's socket, so that the next hearGroup()
    // waits for a later one.
    EXPECT_FALSE(device.hearGroup().empty());
    quenor::QNSocket other(quenor::IPVersion::v4, quenor::SocketType::datagram);
    // Among sockets that share a port, a datagram to a single address reaches just one, so this
    // socket could swallow the answers. The report must still come to the listener of the first
    // searcher, although the second one asked last.
    ASSERT_TRUE(other.open() && other.setReuseAddress(true) && other.bind(Endpoint::any(quenor::IPVersion::v4, 31002)));
    ASSERT_EQ(another.start(), 0);  // which asks at once
    EXPECT_FALSE(device.hearGroup().empty());
    device.tell(inXml("CAM"), {"10.1.0.1", 31002});
    EXPECT_THAT(told.take(1), ElementsAre("CAM 10.1.0.128"));
}

TEST(CMSDeviceSearcherTest, FollowsAdaptersThatComeAndGo) {
    if (!isInNamespace(twoNetworks + "ip link set cam0 down\nip address flush dev cam0\nip link set cam1 down\n"
                                     "ip address flush dev cam1\n")) {
        return;
    }
    Told told;
    NearDevice device(1);
    CMSDeviceSearcher searcher;
    searcher.setDeviceSearcherListener(&told);
    ASSERT_EQ(searcher.start(), 0) << "no network yet";
    // The second round brings the same adapter back with another address, so remembering adapters
    // by name alone would not do: the question has to come from the new address.
    for (const char* address : {"10.1.1.1/24", "10.1.1.7/24"}) {
        ASSERT_EQ(quenor::runProgram("ip", {"address", "add", address, "dev", "cam1"}), 0);
        ASSERT_EQ(quenor::runProgram("ip", {"link", "set", "cam1", "up"}), 0);
        Endpoint asker;
        // Waits up to 15 seconds, NearDevice's default, for the searcher to notice the adapter.
        // Only then is it certain that the device's words will find a listener.
        EXPECT_FALSE(device.hearGroup(&asker).empty());
        EXPECT_EQ(asker.address + "/24", address);
        device.tellAll(inXml("CAM"));
        EXPECT_THAT(told.take(1), ElementsAre("CAM 10.1.1.128"));
        ASSERT_EQ(quenor::runProgram("ip", {"address", "flush", "dev", "cam1"}), 0);
    }
}

// Linux lets one socket join 20 IPv4 groups by default, counted per adapter, so 30 adapters need
// more than one socket. The first and the last adapter are tried.
TEST(CMSDeviceSearcherTest, HearsMoreAdaptersThanOneSocketMayJoinOn) {
    if (!isInNamespace(R"(
            for n in $(seq 30); do
                ip link add cam$n type veth peer name far$n
                ip address add 10.1.$n.1/24 dev cam$n
                ip link set cam$n up
                ip link set far$n up
            done)")) {
        return;
    }
    Told told;
    CMSDeviceSearcher searcher;
    searcher.setDeviceSearcherListener(&told);
    ASSERT_EQ(searcher.start(), 0);
    const Endpoint group{quenor::deviceGroup(quenor::IPVersion::v4).address, 31002};
    for (const std::string address : {"10.1.1.1", "10.1.30.1"}) {
        quenor::QNSocket device(quenor::IPVersion::v4, quenor::SocketType::datagram);
        // The far ends stay in this same namespace, so the test itself speaks from the adapter's
        // own address, and the report names that address. Further copies may come in, hence
        // Contains.
        ASSERT_TRUE(device.open() && device.bind({address, 0}) && device.joinMulticastGroup(group, address));
        const std::string words = inXml("CAM");
        ASSERT_GT(device.sendTo(words.data(), int(words.size()), group), 0);
        EXPECT_THAT(told.take(1), Contains("CAM " + address));
    }
}

TEST(CMSDeviceSearcherTest, GoesOnWhileTheProgramHasNoDescriptorLeft) {
    if (!isInNamespace(twoNetworks)) return;
    NearDevice device(0);
    CMSDeviceSearcher searcher, another;
    ASSERT_EQ(searcher.start(), 0);
    EXPECT_FALSE(device.hearGroup().empty());
    const rlimit few{100, 100};
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &few), 0);
    await("the last descriptor", [] {  // as the searcher gives some back now and then
        while (open("/dev/null", O_RDONLY) >= 0) continue;
        // The files opened above stay open on purpose. -202 is what start() returns when it gets
        // no descriptor, which proves that none is left; if the running searcher has just given
        // one back, await tries again.
        return CMSDeviceSearcherEx().start() == -202;
    });
    // This can succeed only with what the running searcher already holds, as nothing new can be
    // opened.
    EXPECT_EQ(another.start(), 0);
    EXPECT_FALSE(device.hearGroup(nullptr, 5000).empty()) << "adapters can't be listed now";
}

TEST(CMSDeviceSearcherTest, NeedsFewDescriptorsHoweverOftenItAsks) {
    if (!isInNamespace(twoNetworks)) return;
    NearDevice device(0);
    CMSDeviceSearcher searcher;
    ASSERT_EQ(searcher.start(), 0);
    EXPECT_FALSE(device.hearGroup().empty());
    for (int i = 0; i < 100; ++i) {
        CMSDeviceSearcher another;
        ASSERT_EQ(another.start(), 0);
        EXPECT_FALSE(device.hearGroup().empty());
    }
    const std::filesystem::directory_iterator descriptors("/proc/self/fd");
    // One descriptor left behind in each of the 100 rounds would break this bound. The iterator's
    // own descriptor is among those counted.
    EXPECT_LT(std::distance(begin(descriptors), end(descriptors)), 100);
}

TEST(CMSDeviceSearcherTest, HearsTheGroupOfIPv6) {
    if (!isInNamespace(R"(
            ip link add cam0 type veth peer name far0
            ip address add fd00::1/64 dev cam0 nodad
            ip link set cam0 up
            ip link set far0 up)")) {
        return;
    }
    Told told;
    CMSDeviceSearcher searcher;
    searcher.setDeviceSearcherListener(&told);
    ASSERT_EQ(searcher.start(), 0);
    quenor::QNSocket device(quenor::IPVersion::v6, quenor::SocketType::datagram);
    ASSERT_TRUE(device.open() && device.bind({"fd00::1", 0, quenor::IPVersion::v6}));
    const std::string words = inXml("CAM");
    // The group has link-local scope, so the address needs the adapter's name behind the percent
    // sign to say where to send.
    ASSERT_GT(device.sendTo(words.data(), int(words.size()), {"ff12::1%cam0", 31002, quenor::IPVersion::v6}), 0);
    EXPECT_THAT(told.take(1), Contains("CAM fd00::1"));  // it may come in again at the other end
}

TEST(CMSDeviceSearcherTest, ItsListenerMayStopItAndEndIt) {
    if (!isInNamespace(twoNetworks)) return;
    Told told;
    NearDevice device(0);
    std::optional<CMSDeviceSearcher> searcher(std::in_place);
    searcher->setDeviceSearcherListener(&told);
    for (const bool ends : {false, true}) {
        std::promise<void> done;
        // Runs inside the report, so neither removing the listener, nor stop(), nor the destructor
        // may wait for the call to end, or it would wait for itself. The second round destroys the
        // searcher as well.
        told.inside = [&] {
            searcher->setDeviceSearcherListener(ends ? nullptr : &told);
            searcher->stop();
            if (ends) searcher.reset();
            done.set_value();
        };
        int started = -11;  // while the thread is still on its way out
        // After a stop() from within its own call, the thread may still be running, and start()
        // answers -11 until it has gone.
        await("the end of its thread", [&] { return (started = searcher->start()) != -11; });
        ASSERT_EQ(started, 0);
        device.hearGroup();
        device.tellAll(inXml("CAM"));
        await("the call", done.get_future());
        EXPECT_EQ(told.take(1).size(), 1U);
    }
}

TEST(CMSDeviceSearcherTest, NoCallRunsOnceTheListenerIsRemovedOrTheSearcherStopped) {
    if (!isInNamespace(twoNetworks)) return;
    NearDevice device(0);
    for (const bool stops : {false, true}) {
        Told told;
        std::promise<void> entered;
        std::atomic<bool> left{false};
        told.inside = [&] {
            entered.set_value();
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
            left = true;
        };
        // Declared behind told, entered and left, so it is destroyed before them and no call can
        // find them gone.
        CMSDeviceSearcher searcher;
        searcher.setDeviceSearcherListener(&told);
        ASSERT_EQ(searcher.start(), 0);
        device.hearGroup();
        device.tellAll(inXml("CAM"));
        await("the call", entered.get_future());
        // Called from outside, both ways must wait for the running call. Returning during its 200
        // milliseconds of sleep would leave the flag false.
        stops ? searcher.stop() : searcher.setDeviceSearcherListener(nullptr);
        EXPECT_TRUE(left);
    }
}

}  // namespace vexcore
