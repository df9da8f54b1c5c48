#include "pelorus/searcher/DeviceList.h"

#include <algorithm>

#include "pelorus/searcher/UiText.h"

namespace pelorus {
namespace {

constexpr int idColumn = 1;

QStringList textsOf(std::size_t number, const FoundDeviceInfo& device) {
    return {QString::number(number + 1),
            QString::fromStdString(device.getDeviceId()),
            QString::number(device.getControlPort()),
            QString::fromStdString(device.getIp()),
            QString::fromStdString(device.getProductModel()),
            QString::fromStdString(device.getVersion().getSoftwareVer())};
}

}  // namespace

DeviceList::DeviceList(const SearcherToolConfigReader& config)
    : ListCtrlEx({{"NO", 5},
                  {uiText(config, "listctrl_DeviceID"), 12},
                  {uiText(config, "listctrl_DevicePort"), 12},
                  {uiText(config, "listctrl_DeviceIP"), 20},
                  {uiText(config, "listctrl_ProductModel"), 20},
                  {uiText(config, "listctrl_SoftwareVer"), 20}},
                 16) {}

void DeviceList::showDevice(const FoundDeviceInfo& device) {
    if (numbers_.contains(device.getDeviceId())) return updateRow(device);
    const std::size_t number = entries_.size();
    const int row = addRow(textsOf(number, device));
    item(row, idColumn)->setData(Qt::UserRole, qulonglong(number));
    entries_.push_back({device, item(row, idColumn), {device.getIp()}});
    numbers_[device.getDeviceId()] = number;
}

void DeviceList::updateRow(const FoundDeviceInfo& device) {
    const auto found = numbers_.find(device.getDeviceId());
    if (found == numbers_.end()) return;
    Entry& entry = entries_[found->second];
    entry.device = device;
    entry.addresses.insert(device.getIp());
    const QStringList texts = textsOf(found->second, device);
    for (int column = 0; column < texts.size(); ++column) setCellText(entry.id->row(), column, texts[column]);
}

// When it has been found at another address meanwhile, that belongs to another of its network cards.
void DeviceList::rememberMove(const FoundDeviceInfo& device, const std::string& address) {
    const auto found = numbers_.find(device.getDeviceId());
    if (found == numbers_.end()) return;
    Entry& entry = entries_[found->second];
    if (entry.device.getIp() != device.getIp()) return;
    entry.device.setIp(address);
    entry.addresses.insert(address);
}

void DeviceList::clearDeviceList() {
    setRowCount(0);
    entries_.clear();
    numbers_.clear();
}

const FoundDeviceInfo& DeviceList::deviceAt(int row) const {
    return entries_[item(row, idColumn)->data(Qt::UserRole).toULongLong()].device;
}

std::optional<std::string> DeviceList::findOwner(const std::string& ip, const std::string& otherThanId) const {
    const auto owner = std::ranges::find_if(entries_, [&](const Entry& entry) {
        return entry.device.getIp() == ip && entry.device.getDeviceId() != otherThanId;
    });
    if (owner == entries_.end()) return std::nullopt;
    return owner->device.getDeviceId();
}

bool DeviceList::hadOwner(const std::string& ip, const std::string& otherThanId) const {
    return std::ranges::any_of(entries_, [&](const Entry& entry) {
        return entry.addresses.contains(ip) && entry.device.getDeviceId() != otherThanId;
    });
}

}  // namespace pelorus
