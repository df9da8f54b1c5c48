#include "pelorus/searcher/engine/DeviceDiscoveryService.h"

#include <algorithm>
#include <atomic>
#include <optional>
#include <utility>

#include "base/Results.h"
#include "base/net/GroupSockets.h"
#include "base/net/ReportedDevices.h"
#include "pelorus/controller/Transfers.h"
#include "pelorus/searcher/engine/SearchMessages.h"
#include "platform/Adapter.h"
#include "platform/Clock.h"
#include "platform/Thread.h"

namespace pelorus {
namespace {

constexpr int searchCommand = 30539;
constexpr std::int64_t millisecond = 1000;

}  // namespace

class DeviceDiscoveryServiceImpl {
public:
    ~DeviceDiscoveryServiceImpl() { stop(); }

    int start();
    void stop();

    std::vector<std::string> adapterNames;
    quenor::Endpoint group = quenor::deviceGroup(quenor::IPVersion::v4);
    IDeviceDiscoveryListener* listener = nullptr;
    bool onlyNew = false;
    int searchInterval = 10;  // seconds

private:
    std::vector<quenor::Adapter> chosenAdapters() const;
    void run();
    void report(const std::string& datagram);

    std::optional<quenor::GroupSockets> sockets_;
    quenor::ReportedDevices<DeviceSummaryInfo> known_;
    std::atomic<bool> stopping_{false};
    quenor::Thread thread_;
};

int DeviceDiscoveryServiceImpl::start() {
    if (thread_.isJoinable()) return quenor::Result::RunsAlready;
    if (adapterNames.empty() || (group.address.empty() && group.port == 0) || !listener)
        return quenor::Result::NothingToSearch;
    // Some devices answer to the port that the question came from.
    const quenor::GroupSockets::Ports ports{.questions = group.port, .answers = {std::uint16_t(group.port + 1)}};
    sockets_.emplace(std::vector{group}, ports);
    int result = sockets_->useAdapters(chosenAdapters());
    stopping_ = false;
    if (result == 0 && !thread_.start("DeviceDiscoveryServiceImpl", [this] { run(); }))
        result = quenor::Result::NoThread;
    if (result != 0) sockets_.reset();
    return result;
}

void DeviceDiscoveryServiceImpl::stop() {
    stopping_ = true;
    if (sockets_) sockets_->wake();
    thread_.join();
    sockets_.reset();
    known_.clear();
}

std::vector<quenor::Adapter> DeviceDiscoveryServiceImpl::chosenAdapters() const {
    std::vector<quenor::Adapter> adapters = quenor::listAdapters();
    std::erase_if(adapters, [this](const quenor::Adapter& adapter) {
        return adapter.kind != quenor::Adapter::Kind::ethernet ||
               std::ranges::find(adapterNames, adapter.name) == adapterNames.end();
    });
    return adapters;
}

void DeviceDiscoveryServiceImpl::run() {
    const std::int64_t interval = std::max(searchInterval, 1) * 1000 * millisecond;
    std::int64_t nextSearch = quenor::Clock::steady();
    while (!stopping_) {
        const std::int64_t now = quenor::Clock::steady();
        if (now >= nextSearch) {
            sockets_->useAdapters(chosenAdapters());
            sockets_->send(packSearch(searchCommand, 0));
            nextSearch = now + interval;
        }
        sockets_->receive(int((nextSearch - now) / millisecond) + 1,
                          [this](const auto& datagram) { report(datagram.bytes); });
    }
}

// Anybody may send to this port. Whatever is no answer of a device is dropped.
void DeviceDiscoveryServiceImpl::report(const std::string& datagram) {
    if (stopping_) return;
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
