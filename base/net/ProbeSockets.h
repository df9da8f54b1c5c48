#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <list>
#include <string>
#include <vector>

#include "base/net/DatagramTransfer.h"
#include "base/net/SocketReadSelect.h"
#include "platform/Neighbours.h"

namespace quenor {

/// Asks many addresses who lives there and takes the answers. A socket serves some 200 of them and stays open until
/// their answers had their time, while the next ones already ask: one for all would lose probes, since the system holds
/// back those to an attached network until it has found the neighbour.
class ProbeSockets {
public:
    using Question = std::function<std::string()>;
    using Answer = std::function<void(const std::string& datagram, const std::string& sender)>;

    /// The question is made anew for each socket.
    ProbeSockets(std::uint16_t devicePort, Question question, Answer answer);

    /// Sends as soon as that leaves enough places in the system's neighbour table. False when there is no way to the
    /// address, or after interrupt().
    bool send(std::uint32_t address);
    /// Takes answers for that long. False after interrupt().
    bool collect(int milliseconds);
    /// Whether answers may still come.
    bool isWaiting() const { return !batches_.empty(); }
    /// Gives the sockets back, with what may still come.
    void close();

    /// Ends every call at once, from any thread.
    void interrupt();

private:
    struct Batch {
        DatagramTransfer transfer{IPVersion::v4};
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
    const Question question_;
    const Answer answer_;
    const std::vector<IPv4Network> attached_ = attachedNetworks();
    const int mostNeighbours_ = neighbourTableSize() / 2;  // the rest is for everybody else
    std::list<Batch> batches_;
    SocketReadSelect select_;
    std::atomic<bool> interrupted_{false};
};

}  // namespace quenor
