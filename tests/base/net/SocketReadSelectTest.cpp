/*
 * Checks which sockets a SocketReadSelect reports, with what event, and how a wait ends. A test
 * adds handles, calls wait for the number of events, then asks getEvent for each by its index. A
 * wait that ends by time or by wake gives -1 in both cases, so the tests tell them apart by the
 * time taken. The fixture holds one selector and a pair of connected sockets, which connect fills
 * when a test needs them.
 */
#include "base/net/SocketReadSelect.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <memory>
#include <thread>

#include "base/net/QNSocket.h"
#include "tests/Await.h"

namespace quenor {
namespace {

using Event = SocketReadSelect::Event;
using std::chrono::milliseconds;
using std::chrono::steady_clock;

// For waits that should end early. It is long enough for a slow machine, and a test that really
// uses it up fails.
constexpr int longMs = 20'000;

class SocketReadSelectTest : public testing::Test {
protected:
    static std::unique_ptr<QNSocket> datagramSocket() {
        auto socket = std::make_unique<QNSocket>(IPVersion::v4, SocketType::datagram);
        EXPECT_TRUE(socket->open() && socket->bind({"127.0.0.1"}));
        return socket;
    }
    void connect() {
        QNSocket listener(IPVersion::v4, SocketType::stream);
        ASSERT_TRUE(listener.open() && listener.bind({"127.0.0.1"}) && listener.listen(5));
        // This succeeds before anybody accepts, since the system completes the connection in the
        // listener's queue. That makes the listener ready for the selector.
        ASSERT_TRUE(far_.open() && far_.connect(*listener.getLocalAddress(), longMs));
        ASSERT_TRUE(selector_.add(listener.getHandle()));
        EXPECT_EQ(next(listener.getHandle()), Event::ready);
        ASSERT_EQ(listener.accept(near_, longMs), 0);
        // The listener closes at the end of this method, so its number must leave the selector
        // first: the system may give it to another socket.
        selector_.remove(listener.getHandle());
    }
    Event next(int expectedSocket) {
        Event event = Event::none;
        EXPECT_EQ(selector_.wait(longMs), 1);
        EXPECT_EQ(selector_.getEvent(0, event), expectedSocket);
        return event;
    }

    SocketReadSelect selector_;
    QNSocket near_{IPVersion::v4, SocketType::stream};
    QNSocket far_{IPVersion::v4, SocketType::stream};
};

TEST_F(SocketReadSelectTest, LastDataBeforeACloseIsReadFirst) {
    connect();
    ASSERT_TRUE(selector_.add(near_.getHandle()));
    // The data and the close both come before the first wait. The selector has to tell them one
    // after the other, or the three bytes would be lost to a caller that stops at closed.
    EXPECT_EQ(far_.send("bye", 3, longMs), 3);
    far_.close();
    EXPECT_EQ(next(near_.getHandle()), Event::ready);
    char data[8];
    EXPECT_EQ(near_.recv(data, sizeof data, 0), 3);
    EXPECT_EQ(next(near_.getHandle()), Event::closed);
    // A close is told once. The socket is still in the selector here, yet the wait runs out.
    EXPECT_EQ(selector_.wait(50), -1);
}

TEST_F(SocketReadSelectTest, HoldsEachOf256SocketsOnceAndHearsTheLast) {
    std::vector<std::unique_ptr<QNSocket>> sockets;
    // Runs one step past the limit, so the last add must be refused.
    for (int i = 0; i <= SocketReadSelect::limit; ++i) {
        sockets.push_back(datagramSocket());
        EXPECT_EQ(selector_.add(sockets.back()->getHandle()), i < SocketReadSelect::limit);
    }
    // Adding a socket that is already held succeeds even when the selector is full, because it
    // takes no new place.
    EXPECT_TRUE(selector_.add(sockets[0]->getHandle()));
    const auto& last = sockets[SocketReadSelect::limit - 1];
    EXPECT_EQ(sockets[0]->sendTo("x", 1, *last->getLocalAddress()), 1);
    EXPECT_EQ(next(last->getHandle()), Event::ready);
    selector_.removeAll();
    EXPECT_EQ(selector_.wait(50), -1);
}

TEST_F(SocketReadSelectTest, WaitsTheWholeTimeWithoutSocketsAndIsWokenAtOnce) {
    const auto begin = steady_clock::now();
    EXPECT_EQ(selector_.wait(100), -1);
    EXPECT_GE(steady_clock::now() - begin, milliseconds(100));
    // Nobody waits yet, so the selector must remember this call: the next wait returns at once.
    selector_.wake();
    EXPECT_EQ(selector_.wait(longMs), -1);
    std::thread other([this] {
        std::this_thread::sleep_for(milliseconds(100));
        selector_.wake();
    });
    EXPECT_EQ(selector_.wait(longMs), -1);
    other.join();
    EXPECT_LT(steady_clock::now() - begin, milliseconds(longMs / 2));
}

TEST_F(SocketReadSelectTest, ASocketRemovedAfterTheWaitHasNothingToTell) {
    const auto socket = datagramSocket();
    ASSERT_TRUE(selector_.add(socket->getHandle()));
    ASSERT_EQ(socket->sendTo("x", 1, *socket->getLocalAddress()), 1);
    ASSERT_EQ(selector_.wait(longMs), 1);
    selector_.remove(socket->getHandle());
    Event event = Event::ready;
    selector_.getEvent(0, event);
    // The event was noted by the wait, but the removal takes it back. Presetting it to ready shows
    // that getEvent overwrites it.
    EXPECT_EQ(event, Event::none);
    // Index 1 lies behind the one event that the wait has counted.
    EXPECT_EQ(selector_.getEvent(1, event), -1);
}

TEST_F(SocketReadSelectTest, ANewSocketWithTheOldNumberIsNotTakenForTheOld) {
    connect();
    const int number = near_.getHandle();
    ASSERT_TRUE(selector_.add(number));
    far_.close();
    ASSERT_EQ(selector_.wait(longMs), 1);
    selector_.remove(number);
    near_.close();
    std::vector<std::unique_ptr<QNSocket>> others;  // the system gives the lowest free number
    auto fresh = datagramSocket();
    // Keeps each socket with a lower number open, so that the next one must get a higher number,
    // until the freed one is given out again.
    for (; fresh->getHandle() < number; fresh = datagramSocket()) others.push_back(std::move(fresh));
    ASSERT_EQ(fresh->getHandle(), number);
    ASSERT_TRUE(selector_.add(number));
    Event event = Event::ready;
    selector_.getEvent(0, event);
    // The old socket's close was noted under this number. The new socket must not inherit it.
    EXPECT_EQ(event, Event::none);
    ASSERT_EQ(fresh->sendTo("x", 1, *fresh->getLocalAddress()), 1);
    EXPECT_EQ(next(number), Event::ready);
}

TEST_F(SocketReadSelectTest, OthersAddAndRemoveWhileOneWaits) {
    constexpr int senders = 4, rounds = 50;
    std::atomic<int> heard{0};
    std::atomic<bool> stopped{false};
    std::thread listener([&] {
        while (!stopped) {
            const int count = selector_.wait(longMs);
            Event event = Event::none;
            for (int i = 0; i < count; ++i) {
                if (selector_.getEvent(i, event); event == Event::ready) ++heard;
            }
        }
    });
    std::vector<std::thread> others;
    for (int i = 0; i < senders; ++i) {
        others.emplace_back([&] {
            for (int round = 0; round < rounds; ++round) {
                const auto socket = datagramSocket();
                EXPECT_TRUE(selector_.add(socket->getHandle()));
                // Taken before the datagram is sent, or the listener could count it first and the
                // wait below would see no change.
                const int before = heard;
                EXPECT_EQ(socket->sendTo("x", 1, *socket->getLocalAddress()), 1);
                await("a datagram to be heard", [&] { return heard != before; });
                selector_.remove(socket->getHandle());
            }
        });
    }
    for (std::thread& other : others) other.join();
    // Set before the wake, so that the listener finds it when its wait returns.
    stopped = true;
    selector_.wake();
    listener.join();
    // A datagram of another thread can end a round too, so not all 200 are certain. But each
    // thread has seen the count grow in each of its 50 rounds.
    EXPECT_GE(heard, rounds);
}

}  // namespace
}  // namespace quenor
