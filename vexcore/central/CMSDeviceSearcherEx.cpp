#include "vexcore/CMSDeviceSearcherEx.h"

#include <mutex>
#include <system_error>

#include "base/net/AddressSweep.h"
#include "base/net/ReportedDevices.h"
#include "vexcore/Results.h"
#include "vexcore/central/Announcement.h"
#include "vexcore/central/FoundDevices.h"
#include "vexcore/protocol/CommandDatagram.h"
#include "vexcore/session/Worker.h"

namespace vexcore {
namespace {

/// Asks on one thread and reports on another, so that a slow listener loses no answer.
struct RangeSearch {
    quenor::AddressSweep sweep{[] { return CommandDatagram::write(writeSummaryQuestion()); },
                               [this](const auto& datagram, const auto& sender) { hear(datagram, sender); }};
    FoundDevices found;
    quenor::ReportedDevices<NetVideoDeviceInfo> known;
    std::uint16_t port = 0;
    bool onlyNew = false;

    void hear(const std::string& datagram, const std::string& sender) {
        const auto read = CommandDatagram::read(datagram);
        Announcement announcement;
        if (!read || announcement.read(read->command) != 0) return;
        KnownDevice heard;
        announcement.copyTo(heard);
        heard.setAddress({sender, port, quenor::IPVersion::v4});
        heard.info.setDevicePort(port);
        const NetVideoDeviceInfo device = heard.toFoundDevice();
        if (!onlyNew || known.isNewOrChanged(device)) found.put(device);
    }
};

}  // namespace

struct CMSDeviceSearcherEx::State {
    std::mutex mutex;  // of the settings, for moments
    quenor::AddressSweep::Plan plan;
    bool onlyNew = false;

    const std::shared_ptr<RangeSearch> search = std::make_shared<RangeSearch>();
    Worker reporter;
    Worker asker;

    template <class Change>
    auto change(Change change) {
        const std::lock_guard guard(mutex);
        return change();
    }
    void prepare() {
        const std::lock_guard guard(mutex);
        search->sweep.prepare(plan);
        search->port = plan.devicePort;
        search->onlyNew = onlyNew;
        search->known.clear();
    }
};

CMSDeviceSearcherEx::CMSDeviceSearcherEx() : state_(std::make_unique<State>()) {}
CMSDeviceSearcherEx::~CMSDeviceSearcherEx() { stop(); }

bool CMSDeviceSearcherEx::addSearchDeviceIPRange(const char* first, const char* last) {
    return first && last && state_->change([&] { return state_->plan.ranges.add(first, last); });
}
bool CMSDeviceSearcherEx::addSearchDeviceIP(const char* address) { return addSearchDeviceIPRange(address, address); }
void CMSDeviceSearcherEx::clearSearchDeviceIP() {
    state_->change([&] { state_->plan.ranges.clear(); });
}
void CMSDeviceSearcherEx::setDevicePort(unsigned short port) {
    state_->change([&] { state_->plan.devicePort = port; });
}
void CMSDeviceSearcherEx::setSearchCount(int count) {
    state_->change([&] { state_->plan.count = count; });
}
void CMSDeviceSearcherEx::setSearchInterval(int seconds) {
    state_->change([&] { state_->plan.intervalSeconds = seconds; });
}
void CMSDeviceSearcherEx::setDeviceFilterFlag(bool onlyNew) {
    state_->change([&] { state_->onlyNew = onlyNew; });
}
void CMSDeviceSearcherEx::setDeviceSearcherListener(IDeviceSearcherListener* listener) {
    state_->search->found.setListener(listener);
}

int CMSDeviceSearcherEx::start() try {
    const auto search = state_->search;
    const int result = state_->reporter.start(
        "DeviceReporter",
        {[&] { search->found.open(); }, [search] { search->found.deliver(); }, [search] { search->found.halt(); }});
    if (result != 0) return result;
    const auto ask = [search] {
        search->sweep.run();
        search->found.finish();
    };
    const int asked = state_->asker.start("DeviceSearcher",
                                          {[&] { state_->prepare(); }, ask, [search] { search->sweep.interrupt(); }});
    if (asked != 0) state_->reporter.stop();
    return asked;
} catch (const std::system_error&) {
    state_->reporter.stop();
    return Result::CannotMakeSocket;
}

void CMSDeviceSearcherEx::stop() {
    state_->asker.stop();
    state_->reporter.stop();
}

}  // namespace vexcore
