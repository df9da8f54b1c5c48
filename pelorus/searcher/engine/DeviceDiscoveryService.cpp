#include "pelorus/searcher/engine/DeviceDiscoveryService.h"

#include <algorithm>
#include <atomic>
#include <list>
#include <utility>

#include "base/log/DebugPrinter.h"
#include "base/net/KnownDevices.h"
#include "base/net/SocketReadSelect.h"
#include "pelorus/searcher/engine/GroupTransfer.h"
#include "pelorus/searcher/engine/SearchMessages.h"
#include "platform/Clock.h"
#include "platform/Thread.h"

namespace pelorus {
namespace {

using quenor::DebugPrinter;
using quenor::SocketReadSelect;

constexpr int searchCommand = 30539;
constexpr std::int64_t millisecond = 1000;

}  // namespace

class DeviceDiscoveryServiceImpl {
public:
    ~DeviceDiscoveryServiceImpl() { stop(); }

    int start();
    void stop();

    std::vector<std::string> adapterNames;
    quenor::Endpoint group = deviceGroup(quenor::IPVersion::v4);
    IDeviceDiscoveryListener* listener = nullptr;
    bool onlyNew = false;
    int searchInterval = 10;  // seconds

private:
    struct Adapter {
        Adapter(std::string itsName, std::string itsAddress, quenor::IPVersion version)
            : name(std::move(itsName)), address(std::move(itsAddress)), search(version), reply(version) {}
        int open(const quenor::Endpoint& group);

        const std::string name;
        const std::string address;
        GroupTransfer search;
        GroupTransfer reply;
    };

    int openAdapters();
    void closeMoved();
    void closeAdapters();
    void run();
    void sendSearch();
    void receiveReplies(int waitMs);
    void receiveReply(GroupTransfer& transfer);

    std::list<Adapter> adapters_;
    SocketReadSelect select_;
    quenor::KnownDevices<DeviceSummaryInfo> known_;
    std::atomic<bool> stopping_{false};
    quenor::Thread thread_;
};

int DeviceDiscoveryServiceImpl::start() {
    if (thread_.isJoinable()) return -11;
    if (adapterNames.empty() || (group.address.empty() && group.port == 0) || !listener) return -661;
    if (const int result = openAdapters()) return result;
    stopping_ = false;
    if (thread_.start("DeviceDiscoveryServiceImpl", [this] { run(); })) return 0;
    closeAdapters();
    return -12;
}

void DeviceDiscoveryServiceImpl::stop() {
    stopping_ = true;
    select_.wake();
    thread_.join();
    closeAdapters();
    known_.clear();
}

int DeviceDiscoveryServiceImpl::Adapter::open(const quenor::Endpoint& group) {
    const int result = search.openForSearch(group, name);
    return result != 0 ? result : reply.openForAnswers(group, name);
}

// Whichever isn't open yet, also while the search goes on.
int DeviceDiscoveryServiceImpl::openAdapters() {
    int failure = 0;
    for (const std::string& name : adapterNames) {
        if (std::ranges::find(adapters_, name, &Adapter::name) != adapters_.end()) continue;
        Adapter& adapter = adapters_.emplace_back(name, groupAddressOf(name, group.version), group.version);
        if (const int result = adapter.open(group)) {
            DebugPrinter::print(2, "no search through adapter %s: %d\n", name.c_str(), result);
            failure = result;
            adapters_.pop_back();
            continue;
        }
        // Some devices answer to the port that the question came from.
        select_.add(adapter.search.getSocket().getHandle());
        select_.add(adapter.reply.getSocket().getHandle());
    }
    return adapters_.empty() ? failure : 0;
}

void DeviceDiscoveryServiceImpl::closeMoved() {
    std::erase_if(adapters_, [this](Adapter& adapter) {
        if (groupAddressOf(adapter.name, group.version) == adapter.address) return false;
        select_.remove(adapter.search.getSocket().getHandle());
        select_.remove(adapter.reply.getSocket().getHandle());
        return true;
    });
}

void DeviceDiscoveryServiceImpl::closeAdapters() {
    select_.removeAll();
    adapters_.clear();
}

void DeviceDiscoveryServiceImpl::run() {
    const std::int64_t interval = std::max(searchInterval, 1) * 1000 * millisecond;
    std::int64_t nextSearch = quenor::Clock::steady();
    while (!stopping_) {
        const std::int64_t now = quenor::Clock::steady();
        if (now >= nextSearch) {
            closeMoved();
            openAdapters();
            sendSearch();
            nextSearch = now + interval;
        }
        receiveReplies(int((nextSearch - now) / millisecond) + 1);
    }
}

void DeviceDiscoveryServiceImpl::sendSearch() {
    const std::string packet = packSearch(searchCommand, 0);
    for (Adapter& adapter : adapters_) adapter.search.sendCommand(packet, group, 0);
}

void DeviceDiscoveryServiceImpl::receiveReplies(int waitMs) {
    const int count = select_.wait(waitMs);
    for (int i = 0; i < count && !stopping_; ++i) {
        SocketReadSelect::Event event;
        const int socket = select_.getEvent(i, event);
        for (Adapter& adapter : adapters_) {
            if (adapter.search.getSocket().getHandle() == socket) receiveReply(adapter.search);
            if (adapter.reply.getSocket().getHandle() == socket) receiveReply(adapter.reply);
        }
    }
}

// Anybody may send to this port. Whatever is no answer of a device is dropped.
void DeviceDiscoveryServiceImpl::receiveReply(GroupTransfer& transfer) {
    std::string datagram;
    quenor::Endpoint from;
    if (transfer.receiveCommand(datagram, 0, from) != 0) return;
    const auto device = readSearchAnswer(datagram);
    if (device && (!onlyNew || known_.isNewOrChanged(*device))) listener->onDeviceDiscovered(*device);
}

DeviceDiscoveryService::DeviceDiscoveryService() : impl_(std::make_unique<DeviceDiscoveryServiceImpl>()) {}
DeviceDiscoveryService::~DeviceDiscoveryService() = default;

void DeviceDiscoveryService::setAdapterNames(std::vector<std::string> names) { impl_->adapterNames = std::move(names); }
void DeviceDiscoveryService::setDeviceDiscoveryListener(IDeviceDiscoveryListener* listener) {
    impl_->listener = listener;
}
void DeviceDiscoveryService::setDeviceFilterFlag(bool onlyNew) { impl_->onlyNew = onlyNew; }
void DeviceDiscoveryService::setGroupAddress(const InetAddr& group) { impl_->group = toEndpoint(group); }
void DeviceDiscoveryService::setSearchInterval(int seconds) { impl_->searchInterval = seconds; }
int DeviceDiscoveryService::start() { return impl_->start(); }
void DeviceDiscoveryService::stop() { impl_->stop(); }

}  // namespace pelorus
