#pragma once

#include "base/net/AccessAddress.h"
#include "base/net/DatagramTransfer.h"
#include "base/net/StreamTransfer.h"

namespace pelorus {

using quenor::ITransfer;
using quenor::toEndpoint;
using UDPTransfer = quenor::DatagramTransfer;

/// A connection that carries the commands of these devices.
class TCPTransfer : public quenor::StreamTransfer {
public:
    explicit TCPTransfer(quenor::IPVersion version);
};

}  // namespace pelorus
