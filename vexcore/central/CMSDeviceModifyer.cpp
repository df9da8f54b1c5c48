#include "vexcore/CMSDeviceModifyer.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <string>

#include "base/net/AccessAddress.h"
#include "vexcore/HostNetwork.h"
#include "vexcore/InetAddr.h"
#include "vexcore/Results.h"
#include "vexcore/central/DeviceGroups.h"
#include "vexcore/protocol/CommandDatagram.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/Exchange.h"
#include "vexcore/protocol/ResponseCommand.h"

namespace vexcore {
namespace {

constexpr int hostNetwork = 12;
constexpr int answerMs = 3000;
constexpr std::uint32_t firstQuestion = 1000;  // far from where devices begin that count by themselves

std::uint32_t nextQuestion() {
    static std::atomic<std::uint32_t> next{firstQuestion};
    return next++;
}

/// Waits for the answer of one device among all that hear the command. Others may refuse it a moment before the right
/// one obeys, so a refusal counts only when nobody does.
class AwaitedAnswer : public GroupMember {
public:
    AwaitedAnswer(std::string deviceId, std::uint32_t question) : deviceId_(std::move(deviceId)), question_(question) {}
    bool isSearching() const override { return false; }

    void hear(const HeardCommand& heard) override {
        CommandHead head;
        ResponseCommand response;
        if (!head.read(heard.command) || (!head.deviceId.empty() && head.deviceId != deviceId_)) return;
        if (response.read(heard.command) != 0 || response.command != configureCommandId) return;
        if (heard.answered - firstQuestion < question_ - firstQuestion) return;  // late, to one before
        const std::lock_guard guard(mutex_);
        if (hasObeyed_) return;
        answer_ = heard.command;
        hasObeyed_ = response.resultOf(configureCommandId) == 0;
        if (hasObeyed_) ended_.notify_all();
    }

    void fail(int result) {
        const std::lock_guard guard(mutex_);
        failure_ = result;
        ended_.notify_all();
    }

    int wait(int timeoutMs, std::string& answer) {
        std::unique_lock lock(mutex_);
        ended_.wait_for(lock, std::chrono::milliseconds(timeoutMs), [this] { return hasObeyed_ || failure_ != 0; });
        if (answer_) answer = *answer_;
        return answer_ ? 0 : failure_ != 0 ? failure_ : Result::NothingReceived;
    }

private:
    const std::string deviceId_;
    const std::uint32_t question_;
    std::mutex mutex_;
    std::condition_variable ended_;
    std::optional<std::string> answer_;
    bool hasObeyed_ = false;
    int failure_ = 0;
};

/// Talks to one device through its group.
class GroupChannel : public CommandChannel {
public:
    GroupChannel(std::string deviceId, quenor::Endpoint local)
        : deviceId_(std::move(deviceId)), local_(std::move(local)) {}

    int exchange(const std::string& command, const AnswerTaker& take, int timeoutMs) override {
        int result = 0;
        const auto groups = DeviceGroups::share(result);
        if (!groups) return result;
        UdpCommandHead head;
        head.sequence = nextQuestion();
        const auto awaited = std::make_shared<AwaitedAnswer>(deviceId_, head.sequence);
        groups->join(awaited);
        groups->post([awaited, local = local_, packet = CommandDatagram::write(command, head)](auto& sockets) {
            if (const int failure = sockets.send(packet, local)) awaited->fail(failure);
        });
        std::string answer;
        result = awaited->wait(timeoutMs, answer);
        groups->leave(*awaited);
        if (result == 0) take(std::move(answer));
        return result;
    }

private:
    const std::string deviceId_;
    const quenor::Endpoint local_;
};

}  // namespace

int CMSDeviceModifyer::setHostNetwork(const InetAddr& local, const HostNetwork& wanted) {
    const std::string deviceId = wanted.getDeviceId();
    if (deviceId.empty()) return Result::InvalidParameter;  // every device might take the address
    quenor::Endpoint from = quenor::toEndpoint(local);
    if (from.address.empty()) from = quenor::Endpoint::any(from.version);
    GroupChannel channel(deviceId, from);
    return Exchange(channel, answerMs, {.deviceId = deviceId})
        .set(hostNetwork, {.ipProtoVer = wanted.getIPProtoVer()}, wanted);
}

}  // namespace vexcore
