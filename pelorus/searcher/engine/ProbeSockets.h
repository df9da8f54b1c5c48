#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <list>
#include <string>
#include <vector>

#include "base/net/SocketReadSelect.h"
#include "pelorus/controller/UDPTransfer.h"
#include "platform/Neighbours.h"

namespace pelorus {

/// Asks many addresses who lives there and takes the answers. A socket serves some 200 of them and stays open until
/// their answers had their time, while the next ones already ask: one for all would lose probes, since the system holds
/// back those to an attached network until it has found the neighbour.
class ProbeSockets {
public:
    using Answer = std::function<void(const std::string& datagram, const std::string& sender)>;

    ProbeSockets(std::uint16_t devicePort, Answer answer);

    /// Sends as soon as that leaves enough places in the system's neighbour table. False when there is no way to the
    /// address, or after interrupt().
    bool send(std::uint32_t address);
    /// Takes answers for that long. False after interrupt().
    bool collect(int milliseconds);
    /// Whether answers may still come.
    bool isWaiting() const { return !batches_.empty(); }

    /// Ends every call at once, from any thread.
    void interrupt();

private:
    struct Batch {
        UDPTransfer transfer{quenor::IPVersion::v4};
        std::string packet;
        int probes = 0;
        int neighbours = 0;  // those in attached networks
        std::int64_t lastProbe = 0;
    };

    bool isAttached(std::uint32_t address) const;
    int countNeighbours() const;
    Batch* batchWithRoom();
    void receive(int socket);
    void closeFinished();

    const std::uint16_t devicePort_;
    const Answer answer_;
    const std::vector<quenor::IPv4Network> attached_ = quenor::attachedNetworks();
    const int mostNeighbours_ = quenor::neighbourTableSize() / 2;  // the rest is for everybody else
    std::list<Batch> batches_;
    quenor::SocketReadSelect select_;
    std::atomic<bool> interrupted_{false};
};

}  // namespace pelorus
