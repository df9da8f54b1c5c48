#include "vexcore/CMSDeviceOnlineService.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>

#include "base/net/AccessAddress.h"
#include "base/thread/ListenerSlot.h"
#include "base/thread/WithinMemory.h"
#include "vexcore/IDeviceOnlineListener.h"
#include "vexcore/InetAddr.h"
#include "vexcore/central/DeviceGroups.h"
#include "vexcore/central/OnlineDevices.h"
#include "vexcore/protocol/CommandDatagram.h"
#include "vexcore/protocol/CommandHead.h"

namespace vexcore {
namespace {

using quenor::Endpoint;

constexpr std::uint16_t usualPort = 30001;
constexpr int secondsBetweenQuestions = 10;
constexpr int secondsOfTrust = 15;  // that a device goes on announcing itself; it counts as gone after twice as many

class OnlineService : public GroupService {
public:
    void setDeviceTypeFilter(const std::vector<int>& types, bool enabled);
    void setListener(IDeviceOnlineListener* listener);
    void addSearchAddress(const Endpoint& address);

    void prepare() override;
    void deliver() override;
    void halt() override;
    void hear(const HeardCommand& heard) override;
    void onSecond(quenor::GroupSockets& sockets) override;

private:
    /// One that the application added.
    struct SearchAddress {
        Endpoint address;
        int secondsToQuestion = 0;
        bool announcesItself = false;
    };

    bool isHalted();
    void tell(const OnlineDevices::Report& report);

    quenor::ListenerSlot<IDeviceOnlineListener> listener_;
    std::mutex mutex_;  // for moments
    std::condition_variable changed_;
    OnlineDevices devices_;
    std::vector<SearchAddress> searchAddresses_;
    bool isHalted_ = false;
};

void OnlineService::setDeviceTypeFilter(const std::vector<int>& types, bool enabled) {
    const std::lock_guard guard(mutex_);
    devices_.deviceTypeFilter = types;
    devices_.deviceTypeFilterEnabled = enabled;
}

void OnlineService::setListener(IDeviceOnlineListener* listener) {
    listener_.set(listener);
    if (!listener) return;
    const std::lock_guard guard(mutex_);
    devices_.tellAnew();
    changed_.notify_all();
}

void OnlineService::addSearchAddress(const Endpoint& address) {
    const std::lock_guard guard(mutex_);
    searchAddresses_.push_back({address});
}

void OnlineService::prepare() {
    const std::lock_guard guard(mutex_);
    devices_.clear();
    for (SearchAddress& known : searchAddresses_) known = {known.address};
    isHalted_ = false;
}

void OnlineService::halt() {
    const std::lock_guard guard(mutex_);
    isHalted_ = true;
    changed_.notify_all();
}

bool OnlineService::isHalted() {
    const std::lock_guard guard(mutex_);
    return isHalted_;
}

void OnlineService::deliver() {
    for (;;) {
        OnlineDevices::Report report;
        {
            std::unique_lock lock(mutex_);
            changed_.wait(lock, [this] { return isHalted_ || devices_.hasReport(); });
            if (isHalted_) return;
            report = devices_.takeReport();
        }
        quenor::withinMemory("a listener", [&] { tell(report); });
    }
}

void OnlineService::tell(const OnlineDevices::Report& report) {
    if (report.state) listener_.call([&](auto& listener) { listener.onDeviceStateInfo(*report.state); });
    if (report.device && !isHalted()) {
        listener_.call([&](auto& listener) { listener.onDeviceBaseInfo(*report.device); });
    }
}

void OnlineService::hear(const HeardCommand& heard) {
    const std::lock_guard guard(mutex_);
    const auto asked = std::ranges::find(searchAddresses_, heard.from.address,
                                         [](const SearchAddress& known) { return known.address.address; });
    const bool isAsked = asked != searchAddresses_.end();
    const bool isAnswer = heard.isToQuestion && isAsked && !asked->announcesItself;
    const auto way = isAnswer ? OnlineDevices::Heard::answer : OnlineDevices::Heard::announcement;
    if (!devices_.hear(heard.command, heard.from, way)) return;
    if (isAsked && !isAnswer) *asked = {asked->address, secondsOfTrust, true};
    if (devices_.hasReport()) changed_.notify_all();
}

void OnlineService::onSecond(quenor::GroupSockets& sockets) {
    std::vector<Endpoint> asked;
    {
        const std::lock_guard guard(mutex_);
        asked = devices_.age();
        if (devices_.hasReport()) changed_.notify_all();
        for (SearchAddress& known : searchAddresses_) {
            if (--known.secondsToQuestion > 0) continue;
            known = {known.address, secondsBetweenQuestions};
            asked.push_back(known.address);
        }
    }
    for (const Endpoint& address : asked) {
        sockets.sendTo(CommandDatagram::write(buildCommand(WhoIsThere, {})), address);
        sockets.sendTo(CommandDatagram::write(writeSummaryQuestion()), address);
    }
}

}  // namespace

struct CMSDeviceOnlineService::State {
    const std::shared_ptr<OnlineService> service = std::make_shared<OnlineService>();
    Worker worker;
};

CMSDeviceOnlineService::CMSDeviceOnlineService() : state_(std::make_unique<State>()) {}
CMSDeviceOnlineService::~CMSDeviceOnlineService() { stop(); }

void CMSDeviceOnlineService::setDeviceTypeFilter(const std::vector<int>& types, bool enabled) {
    state_->service->setDeviceTypeFilter(types, enabled);
}
void CMSDeviceOnlineService::setDeviceOnlineListener(IDeviceOnlineListener* listener) {
    state_->service->setListener(listener);
}
void CMSDeviceOnlineService::addSearchAddress(const InetAddr& address) {
    Endpoint endpoint = quenor::toEndpoint(address);
    if (endpoint.port == InetAddr().getPORT() || endpoint.port == 0) endpoint.port = usualPort;
    state_->service->addSearchAddress(endpoint);
}
int CMSDeviceOnlineService::start() { return startInGroups(state_->worker, "DeviceOnline", state_->service); }
void CMSDeviceOnlineService::stop() { state_->worker.stop(); }

}  // namespace vexcore
