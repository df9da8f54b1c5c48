#include "pelorus/searcher/engine/CMSDeviceSearcherEx.h"

#include <atomic>

#include "base/Results.h"
#include "base/net/AddressSweep.h"
#include "base/net/ReportedDevices.h"
#include "pelorus/controller/SDKCommandParser.h"
#include "pelorus/searcher/engine/SearchMessages.h"
#include "platform/Thread.h"

namespace pelorus {
namespace {

constexpr int probeCommand = 30541;
constexpr int probeAnswer = 30542;

}  // namespace

class CMSDeviceSearcherExImpl {
public:
    ~CMSDeviceSearcherExImpl() { stop(); }

    int start();
    void stop();

    quenor::AddressSweep::Plan plan;
    bool onlyNew = false;
    IDeviceSearcherListener* listener = nullptr;

    std::atomic<bool> running{false};
    quenor::AddressSweep sweep{[] { return packSearch(probeCommand, nextCommandSequence()); },
                               [this](const auto& datagram, const auto& sender) { report(datagram, sender); }};

private:
    void report(const std::string& datagram, const std::string& sender);

    quenor::ReportedDevices<FoundDeviceInfo> known_;
    quenor::Thread thread_;
};

int CMSDeviceSearcherExImpl::start() {
    if (running) return quenor::Result::RunsAlready;
    stop();
    sweep.prepare(plan);
    running = true;
    const auto run = [this] {
        sweep.run();
        running = false;
    };
    if (thread_.start("CMSDeviceSearcherEx", run)) return 0;
    running = false;
    return quenor::Result::NoThread;
}

void CMSDeviceSearcherExImpl::stop() {
    sweep.interrupt();
    thread_.join();
    known_.clear();
}

void CMSDeviceSearcherExImpl::report(const std::string& datagram, const std::string& sender) {
    const auto summary = readSearchAnswer(datagram, probeAnswer);
    if (!summary) return;
    // Where it was reached counts, not what it says of itself.
    const auto device = FoundDeviceInfo::of(*summary).setIp(sender).setControlPort(plan.devicePort);
    if (onlyNew && !known_.isNewOrChanged(device)) return;
    if (listener) listener->onDeviceFound(device);
}

CMSDeviceSearcherEx::CMSDeviceSearcherEx() : impl_(std::make_unique<CMSDeviceSearcherExImpl>()) {}
CMSDeviceSearcherEx::~CMSDeviceSearcherEx() = default;

bool CMSDeviceSearcherEx::addSearchDeviceIPRange(const std::string& first, const std::string& last) {
    return impl_->plan.ranges.add(first, last);
}
void CMSDeviceSearcherEx::clearSearchDeviceIP() { impl_->plan.ranges.clear(); }
void CMSDeviceSearcherEx::setDevicePort(std::uint16_t port) { impl_->plan.devicePort = port; }
void CMSDeviceSearcherEx::setSearchCount(int count) { impl_->plan.count = count; }
void CMSDeviceSearcherEx::setSearchInterval(int seconds) { impl_->plan.intervalSeconds = seconds; }
void CMSDeviceSearcherEx::setDeviceFilterFlag(bool onlyNew) { impl_->onlyNew = onlyNew; }
void CMSDeviceSearcherEx::setDeviceSearcherListener(IDeviceSearcherListener* listener) { impl_->listener = listener; }
int CMSDeviceSearcherEx::start() { return impl_->start(); }
void CMSDeviceSearcherEx::stop() { impl_->stop(); }
bool CMSDeviceSearcherEx::isRunning() const { return impl_->running; }
std::uint64_t CMSDeviceSearcherEx::getProbedCount() const { return impl_->sweep.getProbedCount(); }
std::uint64_t CMSDeviceSearcherEx::getAddressCount() const { return impl_->sweep.getAddressCount(); }
bool CMSDeviceSearcherEx::hasAsked() const { return impl_->sweep.hasAsked(); }

}  // namespace pelorus
