#include "vexcore/central/OnlineDevices.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/Settings.h"
#include "base/log/DebugPrinter.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

// Seconds of silence after which a device is asked whether it is there, and again each so many; may have moved; is
// gone.
constexpr int silenceBeforeQuestion = 12, silenceBetweenQuestions = 5;
constexpr int silenceOfTheMoved = 15, silenceOfTheLiving = 30;
constexpr int firstWords = 2;          // seconds in which a device has spoken over both IP versions
constexpr std::size_t longestId = 32;  // in most records and forms

InetAddr toInetAddr(const DeviceBaseInfo& device) {
    InetAddr address;
    address.setIP(device.getDeviceIP());
    address.setPORT(device.getDevicePort());
    address.setIPProtoVer(device.getIPProtoVer());
    return address;
}

/// A device counts with its cameras, since it may name many.
std::size_t weightOf(const KnownDevice& device) { return 1 + device.info.getCameraDeviceList()->size(); }

}  // namespace

bool isDeviceInfoChanged(const DeviceBaseInfo& stored, const DeviceBaseInfo& announced) {
    return std::strcmp(stored.getDeviceName(), announced.getDeviceName()) != 0 ||
           std::strcmp(stored.getDeviceIP(), announced.getDeviceIP()) != 0 ||
           stored.getDevicePort() != announced.getDevicePort();
}

bool OnlineDevices::isDeviceTypeAccepted(int type) const {
    return std::ranges::find(deviceTypeFilter, type) != deviceTypeFilter.end();
}

/// Anybody can announce a device. So a known one keeps its address while it is heard there, and what others say of it
/// counts for nothing.
bool OnlineDevices::movesTo(const quenor::Endpoint& from, const Device& device) {
    if (device.silentSeconds > silenceOfTheMoved) return true;
    return device.knownSeconds <= firstWords && from.version < device.address.version;  // which more can reach
}

bool OnlineDevices::hear(std::string_view command, const quenor::Endpoint& from, Heard way) {
    Announcement announcement;
    if (announcement.read(command) != 0) return false;
    const std::string id = announcement.getDeviceId().substr(0, longestId);
    const auto found = devices_.find(id);
    const bool isNew = found == devices_.end();
    const bool isElsewhere = !isNew && found->second.address.address != from.address;
    if (isElsewhere && !movesTo(from, found->second)) return true;
    KnownDevice told = isNew ? KnownDevice() : found->second.known;
    const std::size_t weightBefore = isNew ? 0 : weightOf(told);
    announcement.copyTo(told);
    if (isNew && deviceTypeFilterEnabled && !isDeviceTypeAccepted(told.info.getDeviceType())) return false;
    const std::size_t weight = weight_ - weightBefore + weightOf(told);
    const bool hasRoom = weight <= quenor::Settings::instance().announcedDevices;
    if (isNew && !hasRoom) {
        quenor::DebugPrinter::print(1, "no room to follow device %s\n", id.c_str());
        return false;
    }
    Device& device = isNew ? devices_[id] : found->second;
    if (!hasRoom) told = device.known;
    if (hasRoom) weight_ = weight;
    told.setAddress(device.address = from);
    if (way == Heard::answer && told.info.getDevicePort() == 0) told.info.setDevicePort(from.port);
    device.isChanged = device.isChanged || isDeviceInfoChanged(device.known.info, told.info);
    device.known = std::move(told);
    device.silentSeconds = 0;
    device.state.setDeviceId(id.c_str());
    device.state.setDeviceType(device.known.info.getDeviceType());
    device.state.setLastActiveTime(static_cast<std::int32_t>(quenor::Clock::wall() / quenor::Second));
    device.state.setOnlineState(1);
    device.state.setDeviceAddr(toInetAddr(device.known.info));
    device.state.setSearchMode(static_cast<int>(way));
    if (device.isChanged || !device.isToldOnline) setDue(id, device);
    return true;
}

std::vector<quenor::Endpoint> OnlineDevices::age() {
    std::vector<quenor::Endpoint> doubtful;
    for (auto& [id, device] : devices_) {
        ++device.knownSeconds;
        ++device.silentSeconds;
        if (!device.isOnline()) continue;
        const int overdue = device.silentSeconds - silenceBeforeQuestion;
        if (device.silentSeconds > silenceOfTheLiving) {
            device.state.setOnlineState(0);
            setDue(id, device);
        } else if (overdue >= 0 && overdue % silenceBetweenQuestions == 0) {
            doubtful.push_back({device.address.address, device.known.info.getDevicePort(), device.address.version});
        }
    }
    return doubtful;
}

void OnlineDevices::clear() {
    devices_.clear();
    due_.clear();
    weight_ = 0;
}

void OnlineDevices::setDue(const std::string& id, Device& device) {
    if (std::exchange(device.isDue, true)) return;
    due_.push_back(id);
}

OnlineDevices::Report OnlineDevices::takeReport() {
    const auto found = devices_.find(due_.front());
    due_.pop_front();
    Device& device = found->second;
    device.isDue = false;
    Report report;
    if (device.isOnline()) {
        if (device.isChanged || !device.isToldOnline) report = {device.state, device.known.info};
        device.isToldOnline = true;
        device.isChanged = false;
    } else {
        if (device.isToldOnline) report.state = device.state;
        weight_ -= weightOf(device.known);
        devices_.erase(found);
    }
    return report;
}

void OnlineDevices::tellAnew() {
    for (auto& [id, device] : devices_) {
        if (!device.isOnline()) continue;
        device.isToldOnline = false;
        setDue(id, device);
    }
}

}  // namespace vexcore
