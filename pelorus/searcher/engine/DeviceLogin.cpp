#include "pelorus/searcher/engine/DeviceLogin.h"

#include <utility>

#include "pelorus/controller/DeviceSessionManager.h"
#include "pelorus/controller/TCPTransfer.h"

namespace pelorus {
namespace {

constexpr int connectTimeoutMs = 3000;
constexpr int receiveTimeoutMs = 5000;

}  // namespace

DeviceLogin::DeviceLogin(const DeviceInfoEx& device)
    : DeviceLogin(device, std::make_unique<TCPTransfer>(quenor::ipVersionOf(device.getDeviceAddr().getIPProtoVer()))) {}

DeviceLogin::DeviceLogin(const DeviceInfoEx& device, std::unique_ptr<ITransfer> transfer)
    : transfer_(*transfer), session_(new SDKSession(device, std::move(transfer), receiveTimeoutMs)) {}

int DeviceLogin::open() {
    const quenor::Endpoint address = toEndpoint(session_->getDeviceInfo().getDeviceAccessAddr());
    if (const int result = transfer_.open()) return result;
    if (const int result = transfer_.connectTimed(address, connectTimeoutMs)) return result;
    if (const int result = session_->logIn()) return result;
    return attachSession(DeviceSessionManager::getInstance().addSession(session_)) ? 0 : -503;
}

void DeviceLogin::close() { DeviceSessionManager::getInstance().removeSession(getSessionId()); }

}  // namespace pelorus
