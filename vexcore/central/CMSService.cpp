#include "vexcore/CMSService.h"

#include <array>
#include <mutex>
#include <utility>

#include "base/log/DebugPrinter.h"
#include "base/net/AccessAddress.h"
#include "base/thread/WithinMemory.h"
#include "platform/Poll.h"
#include "vexcore/InetAddr.h"
#include "vexcore/Results.h"
#include "vexcore/central/CMSRequestHandler.h"
#include "vexcore/central/Reception.h"

namespace vexcore {
namespace {

constexpr std::size_t mostWaiting = 1000;
constexpr int receiveBuffer = 1 << 20;
constexpr std::size_t largestCommand = 1 << 16;

struct Handlers {
    CMSRegisterHandler registration;
    CMSHeartbeatHandler heartbeat;

    void handle(const CMSRequest& request) {
        int result = registration.handle(request);
        if (result == Result::OtherCommand) result = heartbeat.handle(request);
        quenor::DebugPrinter::print(3, "%s: %d\n", request.sender.toText().c_str(), result);
    }
};

using Socket = std::shared_ptr<quenor::QNSocket>;

}  // namespace

struct CMSService::State {
    const std::shared_ptr<Handlers> handlers = std::make_shared<Handlers>();
    Reception reception{"CMSService", mostWaiting};
    std::mutex mutex;  // for moments
    InetAddr address;

    quenor::Endpoint getLocal();
    void serve(const Socket& socket);
    void receive(const Socket& socket);
};

/// The text alone tells the IP version.
quenor::Endpoint CMSService::State::getLocal() {
    const std::lock_guard guard(mutex);
    quenor::Endpoint local = quenor::toEndpoint(address);
    if (const auto written = quenor::Endpoint::parse(local.address)) local.version = written->version;
    return local;
}

void CMSService::State::serve(const Socket& socket) {
    while (!reception.isEnding()) {
        std::array<quenor::PollItem, 2> items{
            {{reception.getWaker().handle()}, {reception.isFull() ? -1 : socket->getHandle()}}};
        quenor::pollItems(items, -1);
        if (items[0].ready) reception.getWaker().reset();
        if (items[1].ready) quenor::withinMemory("a device's request", [&] { receive(socket); });
    }
    socket->close();  // a call that still answers over it must not keep the address
}

void CMSService::State::receive(const Socket& socket) {
    std::array<char, largestCommand> bytes;
    quenor::Endpoint sender;
    const int length = socket->recvFrom(bytes.data(), static_cast<int>(bytes.size()), &sender, 0);
    if (length <= 0) return;
    const auto datagram = CommandDatagram::read({bytes.data(), static_cast<std::size_t>(length)});
    if (!datagram || datagram->command.size() > largestCommand) return;
    reception.add([to = handlers, socket, sender, datagram = *datagram] { to->handle({datagram, sender, *socket}); });
}

CMSService::CMSService() : state_(std::make_shared<State>()) {}
CMSService::~CMSService() { close(); }

void CMSService::setListenAddr(const InetAddr& address) {
    const std::lock_guard guard(state_->mutex);
    state_->address = address;
}
void CMSService::setHeartbeatInterval(int seconds) {
    state_->handlers->registration.setHeartbeatInterval(seconds);
    state_->handlers->heartbeat.setHeartbeatInterval(seconds);
}
void CMSService::setRegisterListener(IRegisterListener* listener) {
    state_->handlers->registration.setListener(listener);
}
void CMSService::setHeartbeatListener(IHeartbeatListener* listener) {
    state_->handlers->heartbeat.setListener(listener);
}

int CMSService::open() {
    const quenor::Endpoint local = state_->getLocal();
    const auto socket = std::make_shared<quenor::QNSocket>(local.version, quenor::SocketType::datagram);
    const auto listen = [&]() -> int {
        if (!socket->open()) return Result::CannotMakeSocket;
        socket->setRecvBufferSize(receiveBuffer);
        return socket->bind(local) ? 0 : Result::CannotBind;
    };
    return state_->reception.open(listen, [state = state_, socket] { state->serve(socket); });
}
void CMSService::close() { state_->reception.close(); }

}  // namespace vexcore
