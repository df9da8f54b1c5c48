#include "vexcore/session/DeviceConnection.h"

#include <new>
#include <utility>

#include "base/net/AccessAddress.h"
#include "base/thread/WithinMemory.h"
#include "platform/Poll.h"
#include "vexcore/Results.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/ResponseCommand.h"
#include "vexcore/session/LoginCommands.h"
#include "vexcore/session/Refusals.h"
#include "vexcore/session/SecuredAccounts.h"

namespace vexcore {
namespace {

bool isLackOfPrivilege(const std::string& answer) {
    ResponseCommand response;
    return response.read(answer) == 0 && response.resultOf(response.command) == Result::NoPrivilege;
}

}  // namespace

/// What the socket says; nothing or false without one.
template <class Result, class... Words>
Result DeviceConnection::ofSocket(Result (quenor::QNSocket::*operation)(Words...), Words... words) {
    const std::lock_guard guard(linkMutex_);
    return link_ ? (link_->transfer().getSocket().*operation)(words...) : Result();
}

DeviceConnection::DeviceConnection(const DeviceInfoEx& device, std::shared_ptr<SecuritySession> session)
    : device_(device), session_(std::move(session)) {}
DeviceConnection::DeviceConnection(const DeviceInfoEx& device, std::uint16_t sessionId)
    : device_(device), sessionId_(sessionId) {}

int DeviceConnection::open(int timeoutMs) {
    const std::lock_guard turn(turn_);
    connectTimeoutMs_ = timeoutMs;
    const int result = connect();
    return result == 0 ? secureLogin(true) : result;
}

int DeviceConnection::openForLogin() {
    setBrief(true);
    return open();
}

void DeviceConnection::close() {
    isClosed_ = true;
    if (session_) session_->wake();
    const std::lock_guard guard(linkMutex_);
    if (link_) link_->transfer().interrupt();
}

void DeviceConnection::retire() {
    isClosed_ = true;
    if (session_) session_->wake();
    const std::unique_lock turn(turn_, std::try_to_lock);
    if (!turn) close();
}

/// While its turn is ours.
bool DeviceConnection::isIdle() { return isUsable_ && link_->isClean() && !link_->isForsaken() && !lacksTls(); }

/// At another port of the device, which hears no password.
bool DeviceConnection::servesMedia() const {
    return session_ && device_.getDeviceAddr() != session_->getDeviceInfo().getDeviceAddr();
}

/// As it would go over this connection.
DeviceInfoEx DeviceConnection::getAccount() const {
    return session_ && !servesMedia() ? session_->getAccount() : device_;
}

/// It began in the clear, and the account has gone over TLS since: no secret may follow here.
bool DeviceConnection::lacksTls() {
    return !link_->transfer().getSocket().isSecured() && SecuredAccounts::getInstance().contains(getAccount());
}

int DeviceConnection::sayBetween(const std::function<int(CommandChannel&)>& say) {
    const std::unique_lock turn(turn_, std::try_to_lock);
    if (!turn || !isIdle()) return Result::NotOpen;
    const int result = say(*link_);
    if (isSilence(result)) giveUp(result);
    return result;
}

int DeviceConnection::tellBetween(const std::string& command) {
    const std::unique_lock turn(turn_, std::try_to_lock);
    if (!turn || !isIdle() || !link_->hasNumberedAnswers()) return Result::NotOpen;
    const int result = link_->send(command);
    return result == 0 ? 0 : giveUp(result);
}

void DeviceConnection::close(const std::string& lastCommand) {
    if (const std::unique_lock turn(turn_, std::try_to_lock); turn && isUsable_ && !isClosed_ && !lastCommand.empty()) {
        quenor::withinMemory("a last command", [&] { link_->send(lastCommand); });
    }
    close();
}

void DeviceConnection::setBrief(bool on) {
    const std::lock_guard guard(linkMutex_);
    isBrief_ = on;
    if (link_) link_->setBrief(on);
}

std::string DeviceConnection::getLocalIp() {
    const auto address = ofSocket(&quenor::QNSocket::getLocalAddress);
    return address ? address->address : std::string();
}

quenor::Endpoint DeviceConnection::getPeer() {
    const std::lock_guard guard(linkMutex_);
    return link_ ? link_->transfer().getSocket().getAddress() : quenor::Endpoint();
}

int DeviceConnection::giveUp(int result) {
    isUsable_ = false;
    return explain(result);
}

/// After a failure. A closed connection has one reason, whatever it looked like.
int DeviceConnection::explain(int result) {
    if (isClosed_) return Result::NotOpen;
    const bool isBroken =
        result == Result::CannotConnect || result == Result::CannotSend || result == Result::ConnectionLost;
    if (session_ && isBroken) session_->doubt();
    return result;
}

int DeviceConnection::connect() {
    const auto address = quenor::toEndpoint(quenor::accessAddressOf(device_, connectTimeoutMs_));
    {
        const std::lock_guard guard(linkMutex_);
        if (isClosed_) return Result::NotOpen;
        link_ = std::make_unique<CommandLink>(address.version,
                                              [this] { return session_ ? session_->getSessionId() : sessionId_; });
        link_->setBrief(isBrief_);
    }
    user_.hasLoggedInAnew = false;
    if (const int result = link_->transfer().open()) return giveUp(result);
    if (const int result = link_->transfer().connectTimed(address, connectTimeoutMs_)) return giveUp(result);
    if (asksForMode_) {
        const int result = link_->negotiate(device_.getDeviceID());
        if (result == Result::OtherCommand) {
            asksForMode_ = false;
            return connect();
        }
        if (result != 0) return giveUp(result);
    }
    if (!link_->transfer().getSocket().isSecured()) {
        if (const int result = SecuredAccounts::getInstance().allowClearText(getAccount())) return giveUp(result);
    } else if (!servesMedia()) {
        SecuredAccounts::getInstance().remember(getAccount());
    }
    isUsable_ = true;
    return 0;
}

/// Whether the device still knows the session id is only asked over connections that are new.
int DeviceConnection::secureLogin(bool isNew) {
    if (!session_) return 0;
    return session_->secure(isNew ? user_ : SecuritySession::User{isClosed_, {}}, SecuritySession::Wish::repeated);
}

int DeviceConnection::askForLogin() {
    if (servesMedia()) return session_->askApart();
    const int result =
        LoginCommands::keepAlive(*link_, session_->getDeviceInfo(), session_->getSessionId(), Timeouts::answer);
    return isSilence(result) ? giveUp(result) : result;
}

int DeviceConnection::prepare() {
    if (isClosed_) return Result::NotOpen;
    const bool isOutdated = mayReconnect_ && isUsable_ && (link_->isForsaken() || lacksTls());
    if (isUsable_ && !isOutdated && link_->isClean()) return secureLogin(false);
    isUsable_ = false;
    if (!mayReconnect_) return Result::ConnectionLost;
    if (session_) session_->doubt();  // the device may have restarted
    const int result = connect();
    return result == 0 ? secureLogin(true) : result;
}

/// Sends a command, once more when the connection turns out to have ended before it left.
int DeviceConnection::begin(const std::string& command) {
    for (bool isSecond = false;; isSecond = true) {
        if (const int result = prepare()) return result;
        if (subject_ && subject_->hasEnded()) return subject_->explain(Result::ConnectionLost);
        const int result = link_->send(command);
        if (result == 0) return 0;
        if (const int failure = giveUp(result); failure != Result::CannotSend || isSecond) return failure;
    }
}

int DeviceConnection::use(const std::function<int()>& send) {
    const auto sendWhole = [&] {
        try {
            return send();
        } catch (const std::bad_alloc&) {  // an answer may still be owed
            return giveUp(Result::NoRoom);
        }
    };
    return session_ ? session_->use(user_, sendWhole) : sendWhole();
}

int DeviceConnection::exchange(const std::string& command, const AnswerTaker& take, int timeoutMs) {
    const std::lock_guard turn(turn_);
    std::string refusal;
    const auto takeUnlessRefused = [&](std::string answer) {
        CommandHead head;
        if (session_ && head.read(answer)) session_->setAnsweredId(head.deviceId);
        if (!isLackOfPrivilege(answer)) return take(std::move(answer));
        refusal = std::move(answer);
        return NextStep{};
    };
    const int result = use([&] {
        refusal.clear();
        if (const int failure = begin(command)) return failure;
        if (const int failure = link_->takeAnswers(takeUnlessRefused, timeoutMs)) return giveUp(failure);
        return refusal.empty() ? 0 : Result::NoPrivilege;
    });
    if (result != Result::NoPrivilege || refusal.empty()) return result;
    take(refusal);
    return 0;
}

int DeviceConnection::tell(const std::string& command, std::string_view behind) {
    const std::lock_guard turn(turn_);
    if (isClosed_) return Result::NotOpen;
    if (!isUsable_) return Result::CannotSend;
    const int result = link_->send(command, behind);
    return result == 0 ? 0 : giveUp(result);
}

int DeviceConnection::startMedia(const std::string& command, const std::function<int()>& receive) {
    const std::lock_guard turn(turn_);
    return use([&] {
        const int result = begin(command);
        return result == 0 ? receive() : result;
    });
}

void DeviceConnection::leaveTls() { link_->transfer().getSocket().closeSsl(); }

int DeviceConnection::receiveMedia(std::span<char> room, int timeoutMs) {
    if (isClosed_) return Result::NotOpen;
    if (!isUsable_) return Result::ConnectionLost;
    const int count = link_->transfer().receiveBytes(room.data(), static_cast<int>(room.size()), timeoutMs);
    if (count == quenor::QNSocket::timedOut) return Result::NothingReceived;
    return count < 0 ? giveUp(Result::ConnectionLost) : count;
}

int DeviceConnection::receiveAll(std::span<char> room, int timeoutMs) {
    while (!room.empty()) {
        const int count = receiveMedia(room, timeoutMs);
        if (count < 0) return count;
        room = room.subspan(static_cast<std::size_t>(count));
    }
    return 0;
}

int DeviceConnection::sendRest(std::string& unsent, int timeoutMs) {
    if (unsent.empty()) return 0;
    const std::lock_guard turn(turn_);
    if (isClosed_) return Result::NotOpen;
    if (!isUsable_) return Result::CannotSend;
    quenor::QNSocket& socket = link_->transfer().getSocket();
    const int length = static_cast<int>(unsent.size());
    const int count =
        timeoutMs > 0 ? socket.send(unsent.data(), length, timeoutMs) : socket.sendNonBlocking(unsent.data(), length);
    if (count == quenor::QNSocket::wouldBlock || count == quenor::QNSocket::timedOut) return 0;
    if (count < 0) return explain(Result::CannotSend);
    unsent.erase(0, static_cast<std::size_t>(count));
    return 0;
}

int DeviceConnection::hear(std::string& command, int timeoutMs) {
    if (isClosed_) return Result::NotOpen;
    if (!isUsable_) return Result::ConnectionLost;
    const int result = link_->hear(command, timeoutMs);
    return result == 0 || result == Result::NothingReceived ? result : giveUp(result);
}

bool DeviceConnection::hasEnded() {
    quenor::PollDeadline now(0);
    std::string unasked;
    int result = 0;
    do {
        result = hear(unasked);
    } while (result == 0 && now.allowsAnother());
    return result != Result::NothingReceived;
}

std::string DeviceConnection::writeReply(const std::string& command) { return link_->writeReply(command); }

int DeviceConnection::getSocketHandle() {
    constexpr int none = -1;
    const std::lock_guard guard(linkMutex_);
    return link_ ? link_->transfer().getSocket().getHandle() : none;
}

bool DeviceConnection::setReceiveBuffer(int bytes) { return ofSocket(&quenor::QNSocket::setRecvBufferSize, bytes); }
bool DeviceConnection::setSendBuffer(int bytes) { return ofSocket(&quenor::QNSocket::setSendBufferSize, bytes); }
bool DeviceConnection::setLossTimeout(int ms) { return ofSocket(&quenor::QNSocket::setLossTimeout, ms); }

}  // namespace vexcore
