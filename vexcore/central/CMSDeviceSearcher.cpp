#include "vexcore/CMSDeviceSearcher.h"

#include <map>
#include <mutex>
#include <string>
#include <utility>

#include "base/Settings.h"
#include "vexcore/central/Announcement.h"
#include "vexcore/central/DeviceGroups.h"
#include "vexcore/central/FoundDevices.h"

namespace vexcore {
namespace {

class GroupSearch : public GroupService {
public:
    void prepare() override {
        found.open();
        const std::lock_guard guard(mutex_);
        known_.clear();
    }
    void deliver() override { found.deliver(); }
    void halt() override { found.halt(); }

    void hear(const HeardCommand& heard) override {
        Announcement announcement;
        if (announcement.read(heard.command) != 0) return;
        const std::lock_guard guard(mutex_);
        const std::pair place(announcement.getDeviceId(), heard.from.address);
        const auto known = known_.find(place);
        KnownDevice device = known == known_.end() ? KnownDevice() : known->second;
        announcement.copyTo(device);
        device.info.getCameraDeviceList()->clear();  // searchers don't tell of them, and there may be many
        device.setAddress(heard.from);
        found.put(device.toFoundDevice());
        if (known != known_.end()) {
            known->second = std::move(device);
        } else if (known_.size() < quenor::Settings::instance().announcedDevices) {
            known_.emplace(place, std::move(device));
        }
    }

    FoundDevices found;

private:
    std::mutex mutex_;  // as the search before may still hear a device when the next one begins
    /// By id and address: no form in which devices tell of themselves holds everything.
    std::map<std::pair<std::string, std::string>, KnownDevice> known_;
};

}  // namespace

struct CMSDeviceSearcher::State {
    const std::shared_ptr<GroupSearch> search = std::make_shared<GroupSearch>();
    Worker worker;
};

CMSDeviceSearcher::CMSDeviceSearcher() : state_(std::make_unique<State>()) {}
CMSDeviceSearcher::~CMSDeviceSearcher() { stop(); }

void CMSDeviceSearcher::setDeviceSearcherListener(IDeviceSearcherListener* listener) {
    state_->search->found.setListener(listener);
}
int CMSDeviceSearcher::start() { return startInGroups(state_->worker, "DeviceSearcher", state_->search); }
void CMSDeviceSearcher::stop() { state_->worker.stop(); }

}  // namespace vexcore
