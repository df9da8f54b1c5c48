#pragma once

#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "pelorus/searcher/ListCtrlEx.h"
#include "pelorus/searcher/engine/FoundDeviceInfo.h"
#include "pelorus/searcher/engine/SearcherToolConfigReader.h"

namespace pelorus {

/// The found devices, one row for each id.
class DeviceList : public ListCtrlEx {
    Q_OBJECT
public:
    explicit DeviceList(const SearcherToolConfigReader& config);

    /// Adds a device, or refreshes one that is known.
    void showDevice(const FoundDeviceInfo& device);
    /// Refreshes a device that is still listed.
    void updateRow(const FoundDeviceInfo& device);
    /// The device has left its address for this one, which counts from now on. Its row shows it when a search finds
    /// it there.
    void rememberMove(const FoundDeviceInfo& device, const std::string& address);
    void clearDeviceList();

    const FoundDeviceInfo& deviceAt(int row) const;
    /// The id of a device, other than this one, that has the address; nothing when none has.
    std::optional<std::string> findOwner(const std::string& ip, const std::string& otherThanId) const;
    /// Whether one had it at any time since the list was cleared.
    bool hadOwner(const std::string& ip, const std::string& otherThanId) const;

private:
    struct Entry {
        FoundDeviceInfo device;
        QTableWidgetItem* id;             // its cell, which moves when the rows are sorted
        std::set<std::string> addresses;  // that it has had
    };
    std::vector<Entry> entries_;  // in the order of their finding, whatever that of the rows
    std::unordered_map<std::string, std::size_t> numbers_;
};

}  // namespace pelorus
