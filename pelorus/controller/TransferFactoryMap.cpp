#include "pelorus/controller/TransferFactoryMap.h"

#include <utility>

#include "base/Results.h"
#include "pelorus/controller/Transfers.h"
#include "platform/Poll.h"

namespace pelorus {
namespace {

template <class Transfer>
std::unique_ptr<ITransfer> make(quenor::IPVersion version) {
    return std::make_unique<Transfer>(version);
}

int openTo(ITransfer& transfer, const quenor::Endpoint& address, int timeoutMs) {
    const int result = transfer.open();
    return result == 0 ? transfer.connectTimed(address, timeoutMs) : result;
}

}  // namespace

TransferFactoryMap::TransferFactoryMap() : factories_{{1, make<UDPTransfer>}, {2, make<TCPTransfer>}} {}

TransferFactoryMap& TransferFactoryMap::getInstance() {
    static auto& map = *new TransferFactoryMap;  // for threads that work to the end of the program
    return map;
}

void TransferFactoryMap::registerFactory(int protocol, ITransferFactory factory) {
    const quenor::QNMutexGuard guard(lock_);
    factories_[protocol] = std::move(factory);
}

void TransferFactoryMap::unregisterFactory(int protocol) {
    const quenor::QNMutexGuard guard(lock_);
    factories_.erase(protocol);
}

ITransferFactory TransferFactoryMap::findFactory(int protocol) {
    const quenor::QNMutexGuard guard(lock_);
    const auto found = factories_.find(protocol);
    return found == factories_.end() ? nullptr : found->second;
}

std::vector<int> TransferFactoryMap::getProtocolIds() {
    const quenor::QNMutexGuard guard(lock_);
    std::vector<int> protocols;
    for (const auto& [protocol, factory] : factories_) protocols.push_back(protocol);
    return protocols;
}

int connectTransfer(ITransfer& transfer, const DeviceInfoEx& device, int timeoutMs) {
    const quenor::PollDeadline deadline(timeoutMs);
    const quenor::Endpoint address = toEndpoint(quenor::accessAddressOf(device, timeoutMs));
    return openTo(transfer, address, deadline.left());
}

int createTransfer(const DeviceInfoEx& device, int protocol, std::unique_ptr<ITransfer>& out, int timeoutMs) {
    const ITransferFactory factory = TransferFactoryMap::getInstance().findFactory(protocol);
    if (!factory) return quenor::Result::UnknownProtocol;
    const quenor::PollDeadline deadline(timeoutMs);
    const quenor::Endpoint address = toEndpoint(quenor::accessAddressOf(device, timeoutMs));
    auto transfer = factory(address.version);
    if (!transfer) return quenor::Result::NoRoom;
    if (const int result = openTo(*transfer, address, deadline.left())) return result;
    out = std::move(transfer);
    return 0;
}

}  // namespace pelorus
