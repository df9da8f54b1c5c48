#include "vexcore/CMSDeviceSearcher.h"

#include "vexcore/central/Announcement.h"
#include "vexcore/central/DeviceGroups.h"
#include "vexcore/central/FoundDevices.h"

namespace vexcore {
namespace {

class GroupSearch : public GroupService {
public:
    void prepare() override { found.open(); }
    void deliver() override { found.deliver(); }
    void halt() override { found.halt(); }

    void hear(const HeardCommand& heard) override {
        Announcement announcement;
        if (announcement.read(heard.command) != 0) return;
        KnownDevice device;
        announcement.copyTo(device);
        device.setAddress(heard.from);
        found.put(device.toFoundDevice());
    }

    FoundDevices found;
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
