#include <gtest/gtest.h>

#include "base/Settings.h"
#include "pelorus/controller/SDKCommandHeadInfo.h"
#include "pelorus/controller/TCPTransfer.h"
#include "pelorus/controller/TransferFactoryMap.h"
#include "pelorus/controller/UDPTransfer.h"

namespace pelorus {
namespace {

using quenor::Endpoint;
using quenor::IPVersion;

std::string command(std::size_t length) {
    return SDKCommandHeadInfo{.payloadLength = std::uint32_t(length)}.toBytes() + std::string(length, 'x');
}

/// A transfer and the bare socket at the other end.
class TCPTransferTest : public testing::Test {
protected:
    TCPTransferTest() {
        quenor::QNSocket listener(IPVersion::v4, quenor::SocketType::stream);
        EXPECT_TRUE(listener.open() && listener.bind({"127.0.0.1"}) && listener.listen(1));
        EXPECT_EQ(transfer_.open(), 0);
        EXPECT_EQ(transfer_.connectTimed(*listener.getLocalAddress(), 5000), 0);
        EXPECT_EQ(listener.accept(peer_, 5000), 0);
    }
    void feed(std::string_view bytes) {
        EXPECT_EQ(peer_.send(bytes.data(), int(bytes.size()), 1000), int(bytes.size()));
    }
    int receive(int timeoutMs = 20) { return transfer_.receiveCommand(packet_, timeoutMs, from_); }

    TCPTransfer transfer_{IPVersion::v4};
    quenor::QNSocket peer_{IPVersion::v4, quenor::SocketType::stream};
    std::string packet_;
    Endpoint from_;
};

TEST_F(TCPTransferTest, PutsCommandsTogether) {
    const std::string first = command(200'000);
    feed(first.substr(0, 10));
    EXPECT_EQ(receive(), -213);
    feed(first.substr(10, 100));
    EXPECT_EQ(receive(), -213);
    EXPECT_EQ(receive(), -213);
    feed(first.substr(110) + command(0) + command(7));
    for (const std::size_t length : {200'000, 0, 7}) {
        EXPECT_EQ(receive(5000), 0);
        EXPECT_EQ(packet_, command(length));
    }
    EXPECT_EQ(from_, transfer_.getSocket().getAddress());
    EXPECT_EQ(receive(), -213);
}

TEST_F(TCPTransferTest, ClosesAfterPartOfACommand) {
    const std::string large = command(50'000'000);  // more than the system takes while nobody reads
    EXPECT_EQ(transfer_.sendCommand(large, {}, 50), -210);
    EXPECT_FALSE(transfer_.isOpen());
    EXPECT_EQ(transfer_.sendCommand(command(0), {}, 50), -4);
    EXPECT_EQ(receive(), -4);
}

TEST_F(TCPTransferTest, TakesNothingLargerThanTheSettingsSay) {
    const SDKCommandHeadInfo head{.payloadLength = std::uint32_t(quenor::Settings::instance().messageBytes + 1)};
    feed(head.toBytes());
    EXPECT_EQ(receive(5000), -402);
    EXPECT_FALSE(transfer_.isOpen());
}

TEST(UDPTransferTest, MovesWholeDatagrams) {
    UDPTransfer here(IPVersion::v4);
    UDPTransfer there(IPVersion::v4);
    std::string packet = "old";
    Endpoint from;
    EXPECT_EQ(here.receiveCommand(packet, 0, from), -4);
    ASSERT_EQ(here.open() | there.open() | here.bind({"127.0.0.1"}) | there.bind({"127.0.0.1"}), 0);
    const Endpoint address = *here.getSocket().getLocalAddress();
    for (const std::size_t length : {5600, 5601}) EXPECT_EQ(there.sendCommand(std::string(length, 'x'), address, 0), 0);
    EXPECT_EQ(here.receiveCommand(packet, 5000, from), 0);
    EXPECT_EQ(packet, std::string(5600, 'x'));
    EXPECT_EQ(from, *there.getSocket().getLocalAddress());
    EXPECT_EQ(here.receiveCommand(packet, 5000, from), -212);
    EXPECT_EQ(here.receiveCommand(packet, 0, from), -213);
}

TEST(TransferFactoryMapTest, MakesTransfersByNumber) {
    auto& map = TransferFactoryMap::getInstance();
    EXPECT_EQ(map.getProtocolIds(), (std::vector{1, 2}));
    std::unique_ptr<ITransfer> transfer;
    EXPECT_EQ(createTransfer({}, 3, transfer, 100), -217);
    map.registerFactory(3, map.findFactory(1));
    EXPECT_EQ(createTransfer({}, 3, transfer, 100), -204) << "no address";
    map.unregisterFactory(3);
    EXPECT_EQ(transfer, nullptr);
    EXPECT_TRUE(dynamic_cast<UDPTransfer*>(map.findFactory(1)(IPVersion::v6).get()));
}

}  // namespace
}  // namespace pelorus
