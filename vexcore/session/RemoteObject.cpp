#include "vexcore/RemoteObject.h"

#include <atomic>
#include <mutex>
#include <optional>
#include <string_view>
#include <utility>

#include "base/thread/WithinMemory.h"
#include "vexcore/Results.h"
#include "vexcore/protocol/Timeouts.h"
#include "vexcore/session/DeviceCall.h"
#include "vexcore/session/DeviceConnection.h"
#include "vexcore/session/SecuritySessionManager.h"

namespace vexcore {
namespace {

/// Stands in for the connection that an object doesn't have.
class ClosedChannel : public CommandChannel {
public:
    explicit ClosedChannel(int result) : result_(result) {}

private:
    int exchange(const std::string&, const AnswerTaker&, int) override { return result_; }

    const int result_;
};

}  // namespace

struct RemoteObject::State {
    mutable std::mutex mutex;            // for a moment, never over the network
    DeviceInfoEx device;                 // of the next open
    std::optional<DeviceInfoEx> opened;  // while it is open
    int resultWhenClosed = Result::NotOpen;
    int timeoutMs = Timeouts::answer;
    std::uint8_t kind = cameraKind;

    const DeviceInfoEx& present() const { return opened ? *opened : device; }
    bool hasXmlHeads(std::uint8_t wanted) const { return (wanted == ownKind ? kind : wanted) != cameraKind; }

    bool isOpening = false;
    std::atomic<bool> isCancelled{false};
    std::shared_ptr<DeviceConnection> own, borrowed;
    std::shared_ptr<SecuritySession> session;  // held by the one that opened
    const std::shared_ptr<DeviceConnection>& connection() const { return own ? own : borrowed; }

    int connect(DeviceInfoEx& account, std::shared_ptr<SecuritySession>& login);

    /// What an object had. The device is told as this ends, so it has to be made before the lock is taken.
    struct Former {
        ~Former();

        std::string_view lastCommand;
        std::shared_ptr<DeviceConnection> own{};
        std::shared_ptr<SecuritySession> session{};
        bool isOpening = false;
    };
    /// Under the lock, so that whoever borrows a connection next finds none that was opened in between.
    void leave(Former& former);
};

void RemoteObject::State::leave(Former& former) {
    isCancelled = true;  // an open under way cleans up behind itself
    former.isOpening = isOpening;
    former.own = std::exchange(own, nullptr);
    former.session = std::exchange(session, nullptr);
    borrowed = nullptr;
    opened.reset();
}

RemoteObject::State::Former::~Former() {
    if (session) {
        own->retire();
        SecuritySessionManager::Goodbye goodbye{session};
        quenor::withinMemory("a last command", [&] { goodbye.lastCommand = lastCommand; });
        SecuritySessionManager::getInstance()->release(goodbye);  // over this connection, too
    }
    if (own) own->close();
    if (isOpening) SecuritySessionManager::getInstance()->wake();
}

int RemoteObject::State::connect(DeviceInfoEx& account, std::shared_ptr<SecuritySession>& login) {
    {
        const std::lock_guard guard(mutex);
        account = device;
    }
    if (const int result = SecuritySessionManager::getInstance()->acquire(account, isCancelled, login)) return result;
    const auto fresh = std::make_shared<DeviceConnection>(account, login);
    {
        const std::lock_guard guard(mutex);
        if (isCancelled) return Result::NotOpen;
        own = fresh;
    }
    const int result = fresh->open();
    if (result == 0) login->lend(fresh);
    return result;
}

RemoteObject::RemoteObject() : state_(std::make_unique<State>()) {
    SecuritySessionManager::getInstance();  // made before a static object is, it still works when that one closes
}
RemoteObject::RemoteObject(const DeviceInfo& device, int resultWhenClosed) : RemoteObject() {
    state_->device = device;
    state_->resultWhenClosed = resultWhenClosed;
}
RemoteObject::RemoteObject(const DeviceInfoEx& device, int resultWhenClosed) : RemoteObject() {
    state_->device = device;
    state_->resultWhenClosed = resultWhenClosed;
}
RemoteObject::RemoteObject(const RemoteObject& other) : RemoteObject() { *this = other; }
RemoteObject::RemoteObject(RemoteObject&& other) noexcept : RemoteObject() { state_.swap(other.state_); }
RemoteObject::~RemoteObject() { close(); }

RemoteObject& RemoteObject::operator=(const RemoteObject& other) {
    if (this == &other) return *this;
    State::Former former;
    const std::scoped_lock guard(state_->mutex, other.state_->mutex);
    state_->leave(former);
    state_->device = other.state_->device;
    state_->opened = other.state_->opened;
    state_->resultWhenClosed = other.state_->resultWhenClosed;
    state_->timeoutMs = other.state_->timeoutMs;
    state_->kind = other.state_->kind;
    state_->borrowed = other.state_->connection();
    return *this;
}

int RemoteObject::open() {
    State& state = *state_;
    {
        const std::lock_guard guard(state.mutex);
        if (state.isOpening || state.session) return Result::Busy;
        state.isOpening = true;
        state.isCancelled = false;
        state.borrowed = nullptr;
        state.opened.reset();
    }
    DeviceInfoEx device;
    std::shared_ptr<SecuritySession> session;
    const int result = quenor::withinMemory("an object", [&] { return state.connect(device, session); });
    std::unique_lock lock(state.mutex);
    state.isOpening = false;
    if (result == 0 && !state.isCancelled) {
        state.session = session;
        state.opened = std::move(device);
        return 0;
    }
    const auto failed = std::exchange(state.own, nullptr);
    lock.unlock();
    if (failed) failed->close();  // others may have borrowed it already
    if (session) SecuritySessionManager::getInstance()->release(session);
    return result == 0 ? Result::NotOpen : result;
}

void RemoteObject::close() { close({}); }

void RemoteObject::close(const std::string& lastCommand) {
    State::Former former{lastCommand};
    const std::lock_guard guard(state_->mutex);
    state_->leave(former);
}

void RemoteObject::setDeivceInfo(const DeviceInfo& device) {
    const std::lock_guard guard(state_->mutex);
    state_->device = device;
}

void RemoteObject::setDeivceInfo(const DeviceInfoEx& device) {
    const std::lock_guard guard(state_->mutex);
    state_->device = device;
}

void RemoteObject::setTransfer(const RemoteObject& owner) {
    if (this == &owner) return;
    State::Former former;
    const std::scoped_lock guard(state_->mutex, owner.state_->mutex);
    state_->leave(former);
    state_->borrowed = owner.state_->connection();
}

void RemoteObject::setTimeout(int milliseconds) {
    const std::lock_guard guard(state_->mutex);
    state_->timeoutMs = milliseconds;
}

void RemoteObject::setKind(std::uint8_t kind) {
    const std::lock_guard guard(state_->mutex);
    state_->kind = kind;
}

DeviceCall RemoteObject::device(std::uint8_t kind) const {
    const std::lock_guard guard(state_->mutex);
    ConfigureParam device;
    device.deviceId = state_->present().getDeviceID();
    device.deviceType = state_->present().getDeviceType();
    std::shared_ptr<CommandChannel> channel = state_->connection();
    if (!channel) channel = std::make_shared<ClosedChannel>(state_->resultWhenClosed);
    return {std::move(channel), state_->timeoutMs, device, state_->hasXmlHeads(kind)};
}

DeviceCall RemoteObject::anybodysCall(std::uint8_t kind) const {
    const std::lock_guard guard(state_->mutex);
    return {std::make_shared<DeviceConnection>(state_->present()), state_->timeoutMs, {}, state_->hasXmlHeads(kind)};
}

std::string RemoteObject::getLocalIp() const {
    const std::lock_guard guard(state_->mutex);
    return state_->connection() ? state_->connection()->getLocalIp() : std::string();
}

std::shared_ptr<DeviceConnection> RemoteObject::connection() const {
    const std::lock_guard guard(state_->mutex);
    return state_->connection();
}

int RemoteObject::getTimeout() const {
    const std::lock_guard guard(state_->mutex);
    return state_->timeoutMs;
}

DeviceInfoEx RemoteObject::getDeviceInfo() const {
    const std::lock_guard guard(state_->mutex);
    return state_->present();
}

bool RemoteObject::isOpen() const {
    const std::lock_guard guard(state_->mutex);
    return state_->connection() != nullptr;
}

}  // namespace vexcore
