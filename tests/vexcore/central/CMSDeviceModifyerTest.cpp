#include "vexcore/CMSDeviceModifyer.h"

#include <gtest/gtest.h>

#include <functional>
#include <future>
#include <optional>

#include "tests/vexcore/central/Announcements.h"
#include "tests/vexcore/central/NearDevice.h"
#include "vexcore/CMSDeviceSearcher.h"
#include "vexcore/HostNetwork.h"
#include "vexcore/InetAddr.h"
#include "vexcore/protocol/CommandDatagram.h"

namespace vexcore {
namespace {

HostNetwork settingsOf(const std::string& id) {
    HostNetwork wanted;
    wanted.setDeviceId(id.c_str());
    wanted.setLocalIp("10.1.1.77");
    wanted.setControlPort(8000);
    return wanted;
}

InetAddr addressOf(const char* ip) {
    InetAddr address;
    address.setIP(ip);
    return address;
}

/// The general answer to command 401.
std::string answer(const std::string& deviceId, int state, int code) {
    return buildCommand(5, number(401, 4) + number(unsigned(state), 4) + number(unsigned(code), 4), deviceId);
}

}  // namespace

TEST(CMSDeviceModifyerTest, TheNamedDeviceObeysWhateverOthersSay) {
    if (!quenor::isInNamespace(quenor::twoNetworks)) return;
    const struct {
        std::vector<std::string> answers;
        int result;
    } cases[] = {
        {{answer("CAM", 0, 0)}, 0},
        {{answer("CAM", -1, -37), answer("OTHER", 0, 0), answer("", 0, 0)}, 0},
        {{answer("", -1, -37), answer("OTHER", -1, -38)}, -37},
        {{answer("OTHER", 0, 0), inXml("CAM"), "junk"}, -213},
    };
    NearDevice near(0), device(1);
    for (const auto& [answers, expected] : cases) {
        auto result = std::async(std::launch::async, [] {
            return CMSDeviceModifyer().setHostNetwork(addressOf("0.0.0.0"), settingsOf("CAM"));
        });
        quenor::Endpoint asker;
        const auto heard = CommandDatagram::read(device.hearGroup(&asker));
        EXPECT_FALSE(near.hearGroup().empty());
        ASSERT_TRUE(heard);
        const std::string& command = heard->command;
        ASSERT_EQ(command.size(), 479U);
        EXPECT_EQ(command.substr(0, 4), number(401, 4));
        for (const std::size_t at : {37, 76, 187}) EXPECT_EQ(command.substr(at, 32), field("CAM", 32)) << at;
        EXPECT_EQ(command.substr(184, 3), number(1, 1) + number(12, 2));
        EXPECT_EQ(command.substr(187 + 37, 48), field("10.1.1.77", 48));
        for (const std::string& words : answers) device.tell(words, asker);
        EXPECT_EQ(result.get(), expected);
    }
}

/// Who has a new address may take longer to say so than anybody waits.
TEST(CMSDeviceModifyerTest, ALateAnswerSaysNothingAboutTheNextChange) {
    if (!quenor::isInNamespace(quenor::twoNetworks)) return;
    NearDevice device(1);
    CMSDeviceSearcher searcher;  // so that somebody hears it
    ASSERT_EQ(searcher.start(), 0);
    quenor::Endpoint asker;
    const auto change = [&](const std::function<void(const UdpCommandHead&)>& hears) {
        auto result = std::async(std::launch::async, [] {
            return CMSDeviceModifyer().setHostNetwork(addressOf("10.1.1.1"), settingsOf("CAM"));
        });
        std::optional<CommandDatagram> heard;
        do {
            heard = CommandDatagram::read(device.hearGroup(&asker));
        } while (heard && heard->command.substr(0, 4) != number(401, 4));
        if (heard) hears(*heard->head);
        return result.get();
    };
    UdpCommandHead first;
    EXPECT_EQ(change([&](const auto& question) { first = question; }), -213);
    const auto tell = [&](const std::string& words, UdpCommandHead head) {
        head.ack = head.sequence;
        device.tell(CommandDatagram::write(words, head), asker);
    };
    EXPECT_EQ(change([&](const auto& question) {
                  tell(answer("CAM", 0, 0), first);
                  tell(answer("CAM", -1, -37), question);
              }),
              -37);
}

TEST(CMSDeviceModifyerTest, SendsNothingWithoutADeviceAndOnlyWhereItIsTold) {
    if (!quenor::isInNamespace(quenor::twoNetworks)) return;
    NearDevice near(0), device(1);
    CMSDeviceModifyer modifyer;
    EXPECT_EQ(modifyer.setHostNetwork(addressOf("0.0.0.0"), settingsOf("")), -8);
    EXPECT_EQ(modifyer.setHostNetwork(addressOf("10.9.9.9"), settingsOf("CAM")), -214);
    EXPECT_EQ(modifyer.setHostNetwork(addressOf("10.1.1.1"), settingsOf("CAM")), -213);
    EXPECT_TRUE(near.hearGroup(nullptr, 0).empty());
    EXPECT_FALSE(device.hearGroup(nullptr, 0).empty());
    EXPECT_TRUE(device.hearGroup(nullptr, 0).empty());
}

}  // namespace vexcore
