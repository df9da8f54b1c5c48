#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <tuple>
#include <utility>

#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

/// The accounts that have reached a device over TLS, with its certificate checked, since the program began. Whether a
/// device wants TLS is asked in the clear, so anybody can answer in its place that he knows none: he doesn't get them.
class SecuredAccounts {
public:
    static SecuredAccounts& getInstance();

    void remember(const DeviceInfoEx& device);
    /// The account has another password, with which it mustn't go in the clear either.
    void addPassword(const DeviceInfoEx& account, const std::string& password);
    /// TLS was switched on or off at the device, which may go on as before until it restarts. So the clear is allowed
    /// from the one on, and until TLS has been seen again after the other.
    void setTls(const DeviceInfoEx& device, bool on);
    /// Whether that account doesn't go in the clear any more.
    bool contains(const DeviceInfoEx& account);
    /// Whether a device may be talked to in the clear: 0, or -18.
    int allowClearText(const DeviceInfoEx& device);

private:
    using Place = std::pair<std::string, std::uint16_t>;  // address and port

    static Place placeOf(const DeviceInfoEx& device);

    std::mutex mutex_;                                                // for moments
    std::set<std::tuple<Place, std::string, std::string>> accounts_;  // with user and password, be they out of date
    std::map<Place, bool> withoutTls_;                                // and whether it was switched on again since
};

}  // namespace vexcore
