#include "pelorus/controller/SDKSession.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "base/Settings.h"
#include "pelorus/controller/DeviceSessionCreator.h"
#include "pelorus/controller/DeviceSessionManager.h"
#include "pelorus/domain/DomainContainer.h"
#include "pelorus/messages/DeviceId.h"
#include "pelorus/messages/EtAdapterType.h"
#include "pelorus/messages/HostNetwork.h"
#include "pelorus/messages/NetId.h"
#include "pelorus/messages/UserParam.h"
#include "tests/Await.h"
#include "tests/base/log/DebugLines.h"
#include "tests/pelorus/controller/Bodies.h"
#include "tests/pelorus/controller/ScriptedDevice.h"
#include "tests/pelorus/controller/SimulatedDevice.h"

namespace pelorus {
namespace {

using HostNetworks = DomainVectorContainer<HostNetwork>;
using quenor::SafePointer;
using std::chrono::milliseconds;
using std::chrono::steady_clock;

SafePointer<SDKSession> open(const DeviceInfoEx& device, int timeoutMs = 5000) {
    int number = 0;
    SafePointer<SDKSession> session;
    EXPECT_EQ(createDeviceSession(device, timeoutMs, number), 0);
    EXPECT_TRUE(DeviceSessionManager::getInstance().findSession(number, session));
    return session;
}

int readNetworks(SDKSession& session, std::vector<HostNetwork>& networks) {
    BodyList reply;
    if (const int result = session.execute(32504, bodyOf(NetId(-1)), reply)) return result;
    const auto* list = findDomain<HostNetworks>(reply);
    if (!list) return -501;
    networks = list->getItems();
    return 0;
}

long peakMemory() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
}

class SDKSessionTest : public testing::Test {
protected:
    ~SDKSessionTest() override { DeviceSessionManager::getInstance().removeAllSessions(); }

    SimulatedDevice device_{2};
};

TEST_F(SDKSessionTest, LogsInChangesTheNetworkAndLogsOut) {
    int number = 0;
    ASSERT_EQ(createDeviceSession(device_.record(), 5000, number), 0);
    SafePointer<SDKSession> session;
    ASSERT_TRUE(DeviceSessionManager::getInstance().findSession(number, session));
    EXPECT_NE(session->getSessionId(), 0u);
    EXPECT_EQ(session->sendHeartbeat(), 0);

    std::vector<HostNetwork> networks;
    ASSERT_EQ(readNetworks(*session, networks), 0);
    ASSERT_EQ(networks.size(), 1u);
    EXPECT_EQ(networks[0].getLocalIp(), "127.0.0.1");
    networks[0].setGateway("127.0.0.9");
    BodyList reply;
    ASSERT_EQ(session->execute(32506, bodyOf(EtAdapterType(1), HostNetworks(networks)), reply), 0);
    std::vector<HostNetwork> changed;
    EXPECT_EQ(readNetworks(*session, changed), 0);
    EXPECT_EQ(changed, networks);

    EXPECT_EQ(destroyDeviceSession(number), 0);
    EXPECT_EQ(destroyDeviceSession(number), -3);
    EXPECT_EQ(device_.count(11003), 1);
    EXPECT_EQ(session->getSessionId(), 0u);
    EXPECT_EQ(session->sendHeartbeat(), -4);
}

TEST_F(SDKSessionTest, RegistersNothingWithoutALogin) {
    int number = 7;
    EXPECT_EQ(createDeviceSession(device_.record().setPassword("wrong"), 5000, number), -502);
    device_.rule("11001 result=0");
    EXPECT_EQ(createDeviceSession(device_.record(), 5000, number), -501) << "an answer without a session";
    quenor::Settings::instance().passwordFieldKey.clear();
    EXPECT_EQ(createDeviceSession(device_.record(), 5000, number), -663);
    EXPECT_EQ(device_.count(11001), 2) << "nothing secret leaves without a key";
    EXPECT_EQ(
        createDeviceSession(device_.record().setDeviceAddr(InetAddr().setIP("127.0.0.1").setPORT(1)), 5000, number),
        -204);
    EXPECT_EQ(number, 7);
}

struct Misbehaviour {
    const char* rule;
    int result;
    int nextResult;  // of an exchange under ordinary conditions
};

// The camera beside the bad one has to answer all the time.
TEST_F(SDKSessionTest, GivesEachMisbehaviourItsCodeAndLeavesOthersAlone) {
    constexpr Misbehaviour table[] = {
        {"32504 split=1 pause=0", 0, 0},
        {"32504 delay=3500", -213, 0},
        {"32504 split=100 pause=600", -213, 0},
        {"32504 silent", -213, 0},
        {"32504 cut", -213, -213},
        {"32504 cut=10", -213, -213},
        {"32504 close=30", -212, -4},
        {"32504 stale=3", 0, 0},
        {"32504 stale=4", -501, 0},
        {"32504 number=30508", -501, 0},
        {"32504 session=9", -213, 0},
        {"32504 length", -402, -4},
        {"32504 length=100000", -213, -213},
        {"32504 garbage=5000", -402, -4},
        {"32504 deep", -233, 0},
        {"32504 raw <Parameters><HostNetworkList", -233, 0},
        {"32504 bare", -501, 0},
        {"32504 result=-505", -505, 0},
        {"32504 <DeviceId Id=\"B7\"/>", -501, 0},
    };
    const long memoryBefore = peakMemory();
    std::atomic<bool> stop{false};
    int disturbed = 0;
    std::thread neighbour([&, session = open(device_.record(1), 30'000)] {
        std::vector<HostNetwork> networks;
        while (!stop) {
            disturbed += readNetworks(*session, networks) != 0;
            std::this_thread::sleep_for(milliseconds(10));  // a sanitizer keeps released memory for a while
        }
    });
    for (const auto& [rule, result, nextResult] : table) {
        SCOPED_TRACE(rule);
        device_.rule("@0 32504");
        const auto session = open(device_.record(0), result == -213 ? 1000 : 30'000);
        device_.rule("@0 " + std::string(rule));
        std::vector<HostNetwork> networks(1);
        const auto begin = steady_clock::now();
        EXPECT_EQ(readNetworks(*session, networks), result);
        EXPECT_LT(steady_clock::now() - begin, milliseconds(20'000));
        EXPECT_EQ(networks == std::vector<HostNetwork>(1), result != 0);

        device_.rule("@0 32504");
        int next = readNetworks(*session, networks);
        for (int i = 0; i < 5 && next != nextResult; ++i) next = readNetworks(*session, networks);  // pieces still come
        EXPECT_EQ(next, nextResult);
    }
    stop = true;
    neighbour.join();
    EXPECT_EQ(disturbed, 0);
    EXPECT_LT(peakMemory() - memoryBefore, 100'000) << "kilobytes";
}

TEST_F(SDKSessionTest, GivesForeignPeersUpAtOnce) {
    for (const char* rule : {"connect banner", "connect garbage"}) {
        device_.rule(rule);
        int number = 0;
        EXPECT_EQ(createDeviceSession(device_.record(), 5000, number), -402) << rule;
    }
}

TEST_F(SDKSessionTest, EndsUnderAWaitingExchange) {
    const auto session = open(device_.record(), 60'000);
    device_.rule("32504 silent");
    std::thread waiting([&] {
        std::vector<HostNetwork> networks;
        EXPECT_LT(readNetworks(*session, networks), 0);
    });
    await("the question", [&] { return device_.count(32504) > 0; });
    const auto begin = steady_clock::now();
    session->close();
    waiting.join();
    EXPECT_LT(steady_clock::now() - begin, milliseconds(20'000)) << "the exchange would wait for a minute";
}

/// Its first answer has a wrong number.
struct ConfusedDevice : ScriptedDevice {
    int receiveCommand(std::string& packet, int timeoutMs, quenor::Endpoint& from) override {
        const int result = ScriptedDevice::receiveCommand(packet, timeoutMs, from);
        answer.commandId = 30004;
        return result;
    }
};

TEST(SDKSessionRawTest, SkipsAWrongAnswerToPlainBytes) {
    auto device = std::make_unique<ConfusedDevice>();
    device->answer.result = 9;
    SDKSession session({}, std::move(device));
    EXPECT_EQ(session.executeBinary(3, 30003, "body", 4), 9);
}

TEST_F(SDKSessionTest, GivesEveryThreadItsOwnAnswer) {
    const auto session = open(device_.record());
    const auto ask = [&](int commandId, auto expected) {
        return std::thread([&session, commandId, expected] {
            for (int i = 0; i < 50; ++i) {
                BodyList reply;
                EXPECT_EQ(session->execute(commandId, bodyOf(NetId(-1)), reply), 0);
                EXPECT_TRUE(findDomain<decltype(expected)>(reply));
            }
        });
    };
    std::thread threads[] = {ask(32504, HostNetworks()), ask(30521, DeviceId()), ask(32504, HostNetworks())};
    for (std::thread& thread : threads) thread.join();
}

TEST_F(SDKSessionTest, KeepsSecretsOutOfTheTrace) {
    const DebugLines lines;
    const auto session = open(device_.record());
    device_.rule("31041 <DataBuffer Hex=\"4a4647\"/>");
    BodyList reply;
    EXPECT_EQ(session->execute(31041, bodyOf(NetId(1)), reply), 0);
    const std::string text = lines.get();
    EXPECT_NE(text.find("<UserParam UserName="), std::string::npos) << text;
    EXPECT_NE(text.find("Password=\"***\""), std::string::npos) << text;
    EXPECT_EQ(text.find("JFG"), std::string::npos) << text;
}

}  // namespace
}  // namespace pelorus
