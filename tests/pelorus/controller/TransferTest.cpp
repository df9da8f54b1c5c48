#include <gtest/gtest.h>

#include <utility>
#include <vector>

#include "base/Settings.h"
#include "pelorus/controller/BinCommandParser.h"
#include "pelorus/controller/SDKCommandHeadInfo.h"
#include "pelorus/controller/TransferFactoryMap.h"
#include "pelorus/controller/Transfers.h"

namespace pelorus {
namespace {

using quenor::IPVersion;
using quenor::QNSocket;
using quenor::Settings;
using quenor::SocketType;

// The head alone decides, so that a refused command costs no memory.
TEST(TCPTransferTest, TakesNothingLargerThanTheSettingsSay) {
    const auto xml = std::uint32_t(Settings::instance().xmlBytes);
    const auto message = std::uint32_t(Settings::instance().messageBytes);
    const std::uint16_t binary = BinCommandParser::commandType;
    constexpr std::uint32_t snapshot = 31026;  // its body is no XML
    for (const auto& [head, result] : std::vector<std::pair<SDKCommandHeadInfo, int>>{
             {{.commandType = 1, .commandId = 11002, .payloadLength = xml}, -213},
             {{.commandType = 1, .commandId = 11002, .payloadLength = xml + 1}, -402},
             {{.commandType = 1, .commandId = snapshot, .payloadLength = xml + 1}, -213},
             {{.commandType = 1, .commandId = snapshot, .payloadLength = message + 1}, -402},
             {{.commandType = binary, .commandId = 11002, .payloadLength = message}, -213},
             {{.commandType = binary, .commandId = 11002, .payloadLength = message + 1}, -402}}) {
        QNSocket listener(IPVersion::v4, SocketType::stream);
        QNSocket peer(IPVersion::v4, SocketType::stream);
        TCPTransfer transfer(IPVersion::v4);
        ASSERT_TRUE(listener.open() && listener.bind({"127.0.0.1"}) && listener.listen(1));
        ASSERT_EQ(transfer.open(), 0);
        ASSERT_EQ(transfer.connectTimed(*listener.getLocalAddress(), 5000), 0);
        ASSERT_EQ(listener.accept(peer, 5000), 0);
        const std::string bytes = head.toBytes();
        ASSERT_EQ(peer.send(bytes.data(), int(bytes.size()), 1000), int(bytes.size()));
        ASSERT_EQ(transfer.getSocket().waitReadable(5000), 0);
        std::string packet;
        quenor::Endpoint from;
        EXPECT_EQ(transfer.receiveCommand(packet, 20, from), result) << head.commandId << " " << head.payloadLength;
        EXPECT_EQ(transfer.isOpen(), result == -213);
    }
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
