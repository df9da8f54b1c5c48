#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/net/DatagramTransfer.h"
#include "base/net/SocketReadSelect.h"

namespace quenor {

struct Adapter;

/// The multicast group in which devices of both generations are searched for and changed. They hear its port and answer
/// to the next one.
Endpoint deviceGroup(IPVersion version);

/// Talks to the devices in multicast groups through many adapters at once, which may come, go and get other addresses
/// meanwhile. One thread uses it; only wake() is for any. Results are 0 or an error code.
class GroupSockets {
public:
    struct Ports {
        std::uint16_t questions = 0;         ///< that they leave from; 0 is any free one
        std::vector<std::uint16_t> answers;  ///< at which the groups are heard
    };
    struct Datagram {
        std::string bytes;
        Endpoint from;
        bool isToQuestion = false;  ///< it came to where a question left from, as some devices answer
    };

    /// One group for each IP version at most.
    GroupSockets(const std::vector<Endpoint>& groups, Ports ports);

    /// Opens, joins, leaves and closes what is needed for these adapters; without any, everything is closed. 0 when
    /// some group can be asked and heard, Result::CannotBind when another program keeps a port to itself,
    /// Result::NoAddress when no adapter has an address.
    int useAdapters(const std::vector<Adapter>& adapters);

    /// Sends to every group through every adapter; 0 when it left by one.
    int send(std::string_view packet);
    /// Sends to one group through the adapter that has the local address, or through all for "any" address.
    int send(std::string_view packet, const Endpoint& local);
    /// Sends to one device.
    int sendTo(std::string_view packet, const Endpoint& device);

    /// Waits, and gives what has come to `take`, which must not call this object's useAdapters.
    void receive(int timeoutMs, const std::function<void(const Datagram&)>& take);
    /// Ends the present wait, or the next one, at once.
    void wake() { select_.wake(); }

private:
    /// An adapter as questions to a group need it.
    struct Way {
        unsigned adapter = 0;
        Endpoint local;  ///< that questions leave from; in IPv4 it also chooses the adapter
        Endpoint group;  ///< in IPv6 it names the adapter
        friend bool operator==(const Way&, const Way&) = default;
    };
    struct Asker {
        explicit Asker(Way its) : way(std::move(its)), transfer(way.local.version) {}
        Way way;
        DatagramTransfer transfer;
    };
    struct Ear {
        Ear(IPVersion version, std::uint16_t itsPort) : port(itsPort), transfer(version) {}
        std::uint16_t port;
        DatagramTransfer transfer;
        std::vector<unsigned> adapters;  // on which it has joined
        std::unique_ptr<Ear> next;       // for those that are too many for one socket
    };
    /// Of all sockets at a port, those of other programs among them, the one that was bound last gets what is sent
    /// straight to this computer. So whoever asks binds another one, for as long as answers take.
    struct AnswerEar {
        AnswerEar(IPVersion version, std::int64_t now) : since(now), transfer(version) {}
        std::int64_t since;
        DatagramTransfer transfer;
    };
    struct Group {
        Endpoint address;
        std::list<Asker> askers;
        std::list<Ear> ears;
        std::list<Asker> direct;  // one at most, for questions to single devices
        std::list<AnswerEar> answerEars;
    };

    std::vector<Way> waysTo(const Group& group, const std::vector<Adapter>& adapters) const;
    int fit(Group& group, const std::vector<Way>& ways);
    void close(Group& group);
    void close(Ear& ear);
    int fitEar(Ear& ear, const Endpoint& group, const std::vector<Way>& ways);
    void awaitAnswers(Group& group);
    void closeAnswerEars(Group& group, std::int64_t before);
    int open(DatagramTransfer& transfer, const Endpoint& local);
    void close(DatagramTransfer& transfer);
    void read(DatagramTransfer& transfer, bool isToQuestion, const std::function<void(const Datagram&)>& take);

    const Ports ports_;
    std::list<Group> groups_;
    SocketReadSelect select_;
    std::vector<char> buffer_;
};

}  // namespace quenor
