#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <utility>

#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

/// The accounts that have reached a device over TLS since the program began. Whether a device wants TLS is asked in the
/// clear, so anybody can answer in its place that he knows none: he doesn't get those whose device has shown a
/// certificate that was checked.
class SecuredAccounts {
public:
    static SecuredAccounts& getInstance();

    void remember(const DeviceInfoEx& device);
    /// The account has another password, with which it mustn't go in the clear either.
    void addPassword(const DeviceInfoEx& account, const std::string& password);
    /// TLS was switched on or off at the device, which may go on as before until it restarts. So the clear is allowed
    /// from the one on, and until TLS has been seen again after the other.
    void setTls(const DeviceInfoEx& device, bool on);
    /// Whether that account went over TLS last.
    bool contains(const DeviceInfoEx& device);
    /// Whether a device may be talked to in the clear: 0, or Result::TlsNeeded.
    int allowClearText(const DeviceInfoEx& device);

private:
    using Place = std::pair<std::string, std::uint16_t>;  // address and port
    struct Account {
        Place place;
        std::string user, password;  // be it out of date
        auto operator<=>(const Account&) const = default;
    };

    static Place placeOf(const DeviceInfoEx& device);
    static Account toAccount(const DeviceInfoEx& device);
    bool isKeptBack(const DeviceInfoEx& device);

    std::mutex mutex_;                  // for moments
    std::map<Account, bool> accounts_;  // and whether a certificate was checked
    std::map<Place, bool> withoutTls_;  // and whether it was switched on again since
};

}  // namespace vexcore
