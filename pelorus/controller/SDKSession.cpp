#include "pelorus/controller/SDKSession.h"

#include <algorithm>
#include <utility>

#include "base/Results.h"
#include "pelorus/controller/BinCommandParser.h"
#include "pelorus/controller/CommandTable.h"
#include "pelorus/controller/Exchange.h"
#include "pelorus/controller/FieldProtection.h"
#include "pelorus/controller/SDKCommandParser.h"
#include "pelorus/controller/TransferFactoryMap.h"
#include "pelorus/messages/EtResult.h"
#include "pelorus/messages/EtSessionId.h"
#include "pelorus/messages/UserParam.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace pelorus {
namespace {

constexpr int sendTimeoutMs = 3000;
constexpr int logOutCommand = 11003;
constexpr std::int64_t heartbeatSeconds = 60;
constexpr int foreignAnswers = 3;  // that are skipped before an exchange gives up

auto loginOf(const DeviceInfoEx& device) {
    return enciphered(UserParam().setUserName(device.getUserID()).setPassword(device.getPassword()));
}

}  // namespace

SDKSession::SDKSession(DeviceInfoEx device, std::unique_ptr<ITransfer> transfer, int receiveTimeoutMs)
    : device_(std::move(device)), transfer_(std::move(transfer)), receiveTimeoutMs_(receiveTimeoutMs) {}

int SDKSession::logIn() {
    const quenor::QNMutexGuard guard(lock_);
    if (!transfer_->isOpen()) {
        if (const int result = connectTransfer(*transfer_, device_, connectTimeoutMs)) return result;
    }
    EtSessionId answer;
    const int result = sendQuery(this, 11001, {loginOf(device_)}, answer);
    if (result == 0) sessionId_ = std::uint32_t(answer.getSessionId());
    return result;
}

int SDKSession::logOut() {
    const int result = sendRequest(this, logOutCommand, {loginOf(device_)});
    if (result == 0) sessionId_ = 0;
    return result;
}

int SDKSession::sendHeartbeat() {
    const quenor::QNMutexGuard guard(lock_);
    const int result = sendRequest(this, 11007, {EtSessionId(std::int32_t(sessionId_))});
    heartbeatFailures_ = result == 0 ? 0 : heartbeatFailures_ + 1;
    return result;
}

void SDKSession::keepAlive() {
    const std::int64_t now = quenor::Clock::steady() / quenor::Second;
    const std::lock_guard guard(heartbeatLock_);
    if (heartbeatWaits_ || now - lastHeartbeat_ <= heartbeatSeconds) return;
    heartbeatWaits_ = heartbeat_.start("Heartbeat", [this] {
        const quenor::QNMutexGuard exchangeGuard(lock_);
        sendHeartbeat();
        const std::lock_guard endGuard(heartbeatLock_);
        heartbeatWaits_ = false;
    });
    if (heartbeatWaits_) lastHeartbeat_ = now;
}

void SDKSession::end() {
    ending_ = true;
    const quenor::QNMutexGuard guard(lock_);
    logOut();
    transfer_->close();
}

void SDKSession::close() {
    interrupt();
    const quenor::QNMutexGuard guard(lock_);
    transfer_->close();
}

int SDKSession::execute(int commandId, const BodyList& request, BodyList& reply) {
    const quenor::QNMutexGuard guard(lock_);
    const SDKCommandHeadInfo head = nextHead(commandId);
    const int result = sendCommand(head, request);
    return result == 0 ? receiveResponse(head, reply) : result;
}

int SDKSession::send(int commandId, const BodyList& request) {
    const quenor::QNMutexGuard guard(lock_);
    return sendCommand(nextHead(commandId), request);
}

int SDKSession::executeBinary(int value, int commandId, const void* data, int length) {
    BinCommandParam answer;
    const std::string_view bytes(static_cast<const char*>(data), std::size_t(data ? std::max(length, 0) : 0));
    const int result = exchangeBinary(commandId, {value, std::string(bytes)}, answer);
    return result == 0 ? answer.value : result;
}

int SDKSession::executeBinary(int value, int commandId, void* buffer, int bufferLength, int& outLength) {
    BinCommandParam answer;
    if (const int result = exchangeBinary(commandId, {value, {}}, answer)) return result;
    if (!buffer || bufferLength <= 0) answer.data.clear();
    if (answer.data.size() > std::size_t(bufferLength)) return quenor::Result::WrongLength;
    outLength = int(answer.data.size());
    std::ranges::copy(answer.data, static_cast<char*>(buffer));
    return answer.value;
}

int SDKSession::exchangeBinary(int commandId, const BinCommandParam& request, BinCommandParam& answer) {
    const quenor::QNMutexGuard guard(lock_);
    SDKCommandHeadInfo head = nextHead(commandId);
    head.commandType = BinCommandParser::commandType;
    std::string packet;
    if (const int result = sendPacket(head, BinCommandParser::createCommand(head, request))) return result;
    if (const int result = receiveAnswer(head, packet)) return result;
    return BinCommandParser::parseCommand(packet, head, answer) ? 0 : quenor::Result::DamagedPacket;
}

SDKCommandHeadInfo SDKSession::nextHead(int commandId) const {
    return {.sequence = nextCommandSequence(), .commandId = std::uint32_t(commandId), .sessionId = sessionId_};
}

int SDKSession::sendCommand(const SDKCommandHeadInfo& head, const BodyList& request) {
    std::string packet;
    return SDKCommandParser::createCommand(head, request, packet) ? sendPacket(head, packet)
                                                                  : quenor::Result::CannotMakePacket;
}

int SDKSession::sendPacket(const SDKCommandHeadInfo& head, const std::string& packet) {
    if (ending_ && head.commandId != logOutCommand) return quenor::Result::NullPointer;
    return noteBreak(transfer_->sendCommand(packet, {}, sendTimeoutMs));
}

int SDKSession::receiveResponse(const SDKCommandHeadInfo& request, BodyList& reply) {
    std::string packet;
    if (const int result = receiveAnswer(request, packet)) return result;
    SDKCommandHeadInfo head;
    BodyList messages;
    if (!SDKCommandParser::parseCommand(packet, head, messages)) return quenor::Result::DamagedPacket;
    int result = quenor::Result::UnexpectedResponse;
    for (auto& message : messages) {
        if (const auto* code = dynamic_cast<const EtResult*>(message.get())) result = code->getCode();
        reply.push_back(std::move(message));
    }
    return result;
}

// Answers to earlier requests may still arrive, after their time.
int SDKSession::receiveAnswer(const SDKCommandHeadInfo& request, std::string& packet) {
    for (int skipped = 0; skipped <= foreignAnswers; ++skipped) {
        quenor::Endpoint from;
        if (const int result = noteBreak(transfer_->receiveCommand(packet, receiveTimeoutMs_, from))) return result;
        const auto expected = findCommandResponse(int(request.commandId));
        if (!expected) return quenor::Result::NotSupported;
        SDKCommandHeadInfo head;
        if (!head.read(packet)) return quenor::Result::DamagedPacket;
        if (head.sessionId != request.sessionId || head.sequence != request.sequence) continue;
        if (int(head.commandId) == *expected) return 0;
        if (request.commandType != BinCommandParser::commandType)
            return quenor::Result::UnexpectedResponse;  // else the right one may still come
    }
    return quenor::Result::UnexpectedResponse;
}

// A transfer closes when its connection has become useless.
int SDKSession::noteBreak(int result) {
    if (result != 0 && !transfer_->isOpen()) heartbeatFailures_ = 3;
    return result;
}

}  // namespace pelorus
