#include "vexcore/central/AlarmDevice.h"

#include <iterator>
#include <limits>
#include <string>
#include <string_view>
#include <utility>

#include "base/log/DebugPrinter.h"
#include "base/net/AccessAddress.h"
#include "base/thread/WithinMemory.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/central/AlarmChannel.h"
#include "vexcore/protocol/Timeouts.h"

namespace vexcore {
namespace {

constexpr std::int64_t probeTime = 3 * quenor::Second;
constexpr std::int64_t beforeAnotherTry = 5 * quenor::Second;
constexpr std::int64_t turnTime = quenor::Second / 100;  // before the other devices have their turn

}  // namespace

void AlarmDevice::end(const std::vector<std::shared_ptr<AlarmDevice>>& devices) {
    std::vector<std::shared_ptr<AlarmChannel>> open;
    for (const auto& device : devices) {
        device->reconnector_.end();  // first, so that the channel's goodbye is the last one
        if (auto channel = device->connection_.get()) {
            open.push_back(std::move(channel));
        } else {
            device->connection_.allow(false);
        }
    }
    AlarmChannel::close(open);
    for (const auto& device : devices) device->connection_.allow(false);
}

void AlarmDevice::advance() {
    handOver();
    tellState();
    const bool isCalled = std::exchange(isCalled_, false);
    switch (step_) {
        case Step::rests:
            if (quenor::Clock::steady() >= due_) probe();
            break;
        case Step::isProbed:
            if (isCalled && probe_->isAccepted()) {
                awaitConnection();
            } else if (isCalled || quenor::Clock::steady() >= due_) {
                settle(Result::CannotConnect);
            }
            break;
        case Step::connects:
            if (result_ != underWay) settle(result_);
            break;
        case Step::reports:
            if (isCalled || hasMore_) read();
            break;
        case Step::reportsMuch:
            if (result_ == underWay) break;
            step_ = Step::reports;
            hasMore_ = true;
            if (const int result = take(result_)) lose(result);
            break;
    }
}

AlarmDevice::Need AlarmDevice::getNeed() const {
    constexpr std::int64_t now = 0, never = std::numeric_limits<std::int64_t>::max();
    if (step_ == Step::rests) return {due_};
    if (step_ == Step::isProbed) return {due_, quenor::PollItem{probe_->getHandle(), true}};
    if (step_ != Step::reports || !hasRoom()) return {never};
    const bool isSending = channel_->getLink().hasRest();
    return {hasMore_ && !isSending ? now : never, quenor::PollItem{channel_->getHandle(), isSending}};
}

void AlarmDevice::probe() {
    const auto address = quenor::toEndpoint(quenor::accessAddressOf(info_, 0));
    if (address.address.empty()) return awaitConnection();  // a host's name: looking it up takes time
    probe_.emplace(address);
    if (probe_->getHandle() < 0) return settle(probe_->getHandle());
    step_ = Step::isProbed;
    due_ = quenor::Clock::steady() + probeTime;
}

void AlarmDevice::awaitConnection() {
    service_.reachable.push_back(shared_from_this());  // first, for want of memory it may fail
    probe_.reset();
    step_ = Step::connects;
    result_ = underWay;
}

int AlarmDevice::connect() {
    connection_.close();  // what may be left of the one before
    const InetAddr address = quenor::accessAddressOf(info_, quenor::lookUpMs, &service_.reception.getEnd());
    if (std::string_view(address.getIP()).empty()) return Result::CannotConnect;
    return reconnector_.connect(info_, [this] {
        return connection_.open([this] { return std::make_shared<AlarmChannel>(info_); },
                                [](AlarmChannel& channel) { return channel.open(); });
    });
}

void AlarmDevice::finish(int result) {
    result_ = result;
    service_.reception.getWaker().wake();
}

void AlarmDevice::read() {
    AlarmSessionLink& link = channel_->getLink();
    const std::int64_t end = quenor::Clock::steady() + turnTime;
    int result = link.sendRest();
    while (result == 0 && !link.hasRest() && waiting_.empty() && hasRoom() && quenor::Clock::steady() < end) {
        result = quenor::withinMemory("an alarm", [this] { return readNext(); });
    }
    hasMore_ = result == 0;
    if (result == Result::NothingReceived && link.hasLongPart()) return readLong();
    if (result != 0 && result != Result::NothingReceived) lose(result);
}

/// One command.
int AlarmDevice::readNext() { return take(channel_->getLink().receive(alarm_, list_, kind_, 0)); }

/// On a thread of its own, since the rest may take long to come, and then to be understood.
void AlarmDevice::readLong() {
    step_ = Step::reportsMuch;
    result_ = underWay;
    const auto receive = [self = shared_from_this()] {
        self->finish(quenor::withinMemory("a long list of alarms", [&] { return self->receiveLong(); }));
    };
    const auto start = [&] { return service_.errands.start("AlarmList", receive) ? 0 : Result::NoThread; };
    if (const int result = quenor::withinMemory("a long list of alarms", start)) lose(result);
}

int AlarmDevice::receiveLong() {
    std::string command;
    const int result = channel_->getLink().hear(command, Timeouts::answer);
    if (result != 0) return result == Result::NothingReceived ? Result::ConnectionLost : result;
    const std::lock_guard guard(service_.understanding);
    if (service_.reception.isEnding()) return Result::NotOpen;
    return AlarmSessionLink::read(command, alarm_, list_, kind_);
}

/// What was read, or couldn't be.
int AlarmDevice::take(int result) {
    if (AlarmSessionLink::isCommandError(result)) {
        quenor::DebugPrinter::print(3, "%s sent what is no alarm: %d\n", info_.getDeviceID(), result);
        return 0;
    }
    if (result != 0) return result;
    if (kind_ == AlarmSessionLink::oneAlarm) {
        service_.receiver.takeAlarm(this, alarm_);
        return channel_->getLink().sendSessionNotice(0);
    }
    waiting_.assign(std::move_iterator(list_.begin()), std::move_iterator(list_.end()));
    list_ = {};
    handOver();
    return 0;
}

void AlarmDevice::handOver() {
    for (; !waiting_.empty() && hasRoom(); waiting_.pop_front()) service_.receiver.takeAlarm(this, waiting_.front());
}

void AlarmDevice::lose(int result) {
    service_.errands.start("AlarmGoodbye", [self = shared_from_this()] { self->connection_.close(); });
    settle(result);
}

/// After an attempt to connect, or the loss of a connection.
void AlarmDevice::settle(int result) {
    probe_.reset();
    channel_ = result == 0 ? connection_.get() : nullptr;
    hasMore_ = channel_ != nullptr;
    step_ = channel_ ? Step::reports : Step::rests;
    due_ = quenor::Clock::steady() + reconnector_.pauseAfter(result, beforeAnotherTry);
    const bool isClosedHere = result == Result::NotOpen || (result == 0 && !channel_);
    if (!isClosedHere) state_ = result;
    tellState();
}

void AlarmDevice::tellState() {
    if (state_ == told_ || !waiting_.empty() || !hasRoom()) return;
    service_.receiver.takeState(this, info_, *state_);  // first, for want of memory it may fail
    told_ = state_;
}

}  // namespace vexcore
