#include "pelorus/searcher/engine/CMSDeviceSearcherEx.h"

#include <atomic>
#include <optional>

#include "base/net/AddressRanges.h"
#include "base/net/KnownDevices.h"
#include "base/net/ProbeSockets.h"
#include "pelorus/controller/SDKCommandParser.h"
#include "pelorus/searcher/engine/SearchMessages.h"
#include "platform/Thread.h"

namespace pelorus {
namespace {

using quenor::AddressRanges;
using quenor::KnownDevices;
using quenor::ProbeSockets;

constexpr int probeCommand = 30541;
constexpr int probeAnswer = 30542;

/// How fast probes leave: a pause after so many.
struct Pace {
    std::uint64_t probes;
    int pauseMs;
};
constexpr Pace firstSearch{50, 30};
constexpr Pace laterSearches{1, 15};

}  // namespace

class CMSDeviceSearcherExImpl {
public:
    ~CMSDeviceSearcherExImpl() { stop(); }

    int start();
    void stop();

    AddressRanges ranges;
    std::uint16_t devicePort = 30001;
    int searchCount = 1;
    int searchInterval = 0;  // seconds
    bool onlyNew = false;
    IDeviceSearcherListener* listener = nullptr;

    std::atomic<bool> running{false};
    std::atomic<std::uint64_t> probed{0};
    std::atomic<std::uint64_t> addresses{0};

private:
    void run();
    bool sweep(Pace pace);
    void report(const std::string& datagram, const std::string& sender);

    KnownDevices<FoundDeviceInfo> known_;
    std::optional<ProbeSockets> probes_;
    quenor::Thread thread_;
};

int CMSDeviceSearcherExImpl::start() {
    if (running) return -11;
    stop();
    probed = 0;
    addresses = ranges.countAddresses();
    probes_.emplace(
        devicePort, [] { return packSearch(probeCommand, nextCommandSequence()); },
        [this](const auto& datagram, const auto& sender) { report(datagram, sender); });
    running = true;
    if (thread_.start("CMSDeviceSearcherEx", [this] { run(); })) return 0;
    running = false;
    return -12;
}

void CMSDeviceSearcherExImpl::stop() {
    if (probes_) probes_->interrupt();
    thread_.join();
    probes_.reset();
    known_.clear();
}

void CMSDeviceSearcherExImpl::run() {
    int sweeps = 0;
    while (addresses > 0 && sweep(sweeps == 0 ? firstSearch : laterSearches)) {
        ++sweeps;
        if (searchCount != -1 && sweeps >= searchCount) break;
        if (!probes_->collect(searchInterval * 1000)) break;
    }
    running = false;
}

// False when it was ended before its time.
bool CMSDeviceSearcherExImpl::sweep(Pace pace) {
    probed = 0;
    bool sent = false;
    for (const auto& range : ranges.getRanges()) {
        for (std::uint64_t address = range.first; address <= range.last; ++address) {
            if (probes_->send(std::uint32_t(address))) sent = true;
            if (++probed % pace.probes != 0) continue;
            if (!probes_->collect(sent ? pace.pauseMs : 0)) return false;
            sent = false;
        }
    }
    while (probes_->isWaiting()) {
        if (!probes_->collect(pace.pauseMs)) return false;
    }
    return true;
}

void CMSDeviceSearcherExImpl::report(const std::string& datagram, const std::string& sender) {
    const auto summary = readSearchAnswer(datagram, probeAnswer);
    if (!summary) return;
    // Where it was reached counts, not what it says of itself.
    const auto device = FoundDeviceInfo::of(*summary).setIp(sender).setControlPort(devicePort);
    if (onlyNew && !known_.isNewOrChanged(device)) return;
    if (listener) listener->onDeviceFound(device);
}

CMSDeviceSearcherEx::CMSDeviceSearcherEx() : impl_(std::make_unique<CMSDeviceSearcherExImpl>()) {}
CMSDeviceSearcherEx::~CMSDeviceSearcherEx() = default;

bool CMSDeviceSearcherEx::addSearchDeviceIPRange(const std::string& first, const std::string& last) {
    return impl_->ranges.add(first, last);
}
void CMSDeviceSearcherEx::clearSearchDeviceIP() { impl_->ranges.clear(); }
void CMSDeviceSearcherEx::setDevicePort(std::uint16_t port) { impl_->devicePort = port; }
void CMSDeviceSearcherEx::setSearchCount(int count) { impl_->searchCount = count; }
void CMSDeviceSearcherEx::setSearchInterval(int seconds) { impl_->searchInterval = seconds; }
void CMSDeviceSearcherEx::setDeviceFilterFlag(bool onlyNew) { impl_->onlyNew = onlyNew; }
void CMSDeviceSearcherEx::setDeviceSearcherListener(IDeviceSearcherListener* listener) { impl_->listener = listener; }
int CMSDeviceSearcherEx::start() { return impl_->start(); }
void CMSDeviceSearcherEx::stop() { impl_->stop(); }
bool CMSDeviceSearcherEx::isRunning() const { return impl_->running; }
std::uint64_t CMSDeviceSearcherEx::getProbedCount() const { return impl_->probed; }
std::uint64_t CMSDeviceSearcherEx::getAddressCount() const { return impl_->addresses; }

}  // namespace pelorus
