#pragma once

#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "base/thread/QNMutex.h"
#include "pelorus/controller/Transfers.h"
#include "pelorus/messages/DeviceInfoEx.h"

namespace pelorus {

using ITransferFactory = std::function<std::unique_ptr<ITransfer>(quenor::IPVersion)>;

/// What makes transfers, by the number of their protocol: 1 datagrams, 2 connections.
class TransferFactoryMap {
public:
    static TransferFactoryMap& getInstance();

    /// Replaces the factory that has the number.
    void registerFactory(int protocol, ITransferFactory factory);
    void unregisterFactory(int protocol);
    /// Empty for an unknown number.
    ITransferFactory findFactory(int protocol);
    std::vector<int> getProtocolIds();

private:
    TransferFactoryMap();

    quenor::QNMutex lock_;
    std::map<int, ITransferFactory> factories_;
};

/// Opens a transfer and connects it to a device. Looking a host's name up counts into the time-out.
int connectTransfer(ITransfer& transfer, const DeviceInfoEx& device, int timeoutMs);

/// Makes a transfer that is connected to a device. -217 without a factory of that number, -2 when it makes none,
/// otherwise the transfer's result.
int createTransfer(const DeviceInfoEx& device, int protocol, std::unique_ptr<ITransfer>& out, int timeoutMs);

}  // namespace pelorus
