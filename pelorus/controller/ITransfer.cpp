#include "pelorus/controller/ITransfer.h"

namespace pelorus {

int ITransfer::bind(const quenor::Endpoint& local) {
    if (!isOpen()) return -4;
    return socket_.bind(local) ? 0 : -203;
}

int ITransfer::connectTimed(const quenor::Endpoint& peer, int timeoutMs) {
    if (!isOpen()) return -4;
    return socket_.connect(peer, timeoutMs) ? 0 : -204;
}

quenor::Endpoint toEndpoint(const InetAddr& address) {
    return {address.getIP(), address.getPORT(), quenor::ipVersionOf(address.getIPProtoVer())};
}

}  // namespace pelorus
