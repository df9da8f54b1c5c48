#include "pelorus/controller/DeviceSessionCreator.h"

#include "base/Results.h"
#include "pelorus/controller/DeviceSessionManager.h"
#include "pelorus/controller/TransferFactoryMap.h"

namespace pelorus {
namespace {

constexpr int connections = 2;  // the factory's number

}  // namespace

int createDeviceSession(const DeviceInfoEx& device, int receiveTimeoutMs, int& sessionId) {
    std::unique_ptr<ITransfer> transfer;
    if (const int result = createTransfer(device, connections, transfer, SDKSession::connectTimeoutMs)) return result;
    return openDeviceSession(quenor::SafePointer(new SDKSession(device, std::move(transfer), receiveTimeoutMs)),
                             sessionId);
}

int openDeviceSession(const quenor::SafePointer<SDKSession>& session, int& sessionId) {
    if (const int result = session->logIn()) return result;
    sessionId = DeviceSessionManager::getInstance().addSession(session);
    return 0;
}

int destroyDeviceSession(int sessionId) {
    return DeviceSessionManager::getInstance().removeSession(sessionId) ? 0 : quenor::Result::InvalidHandle;
}

int getSessionDevice(int sessionId, DeviceInfoEx& device) {
    quenor::SafePointer<SDKSession> session;
    if (!DeviceSessionManager::getInstance().findSession(sessionId, session)) return quenor::Result::InvalidHandle;
    device = session->getDeviceInfo();
    return 0;
}

}  // namespace pelorus
