#include "vexcore/session/SecuredAccounts.h"

#include "base/Settings.h"
#include "base/log/DebugPrinter.h"
#include "vexcore/Results.h"

namespace vexcore {

/// Connections may be made until the very end of the process.
SecuredAccounts& SecuredAccounts::getInstance() {
    static SecuredAccounts& all = *new SecuredAccounts;
    return all;
}

/// As the application names it, since somebody may also answer for a host's name.
SecuredAccounts::Place SecuredAccounts::placeOf(const DeviceInfoEx& device) {
    if (device.getRouterMappingEnableFlag()) return {device.getRouterAddr(), device.getRouterMappingControlPort()};
    return {device.getDeviceAddr().getIP(), device.getDeviceAddr().getPORT()};
}

SecuredAccounts::Account SecuredAccounts::toAccount(const DeviceInfoEx& device) {
    return {placeOf(device), device.getUserID(), device.getPassword()};
}

void SecuredAccounts::remember(const DeviceInfoEx& device) {
    const bool isChecked = quenor::Settings::instance().tlsCheckPeer;
    const Account account = toAccount(device);
    if (account.user.empty() && account.password.empty()) return;  // there is nothing to keep back
    const std::lock_guard guard(mutex_);
    const auto known = accounts_.try_emplace(account, isChecked).first;
    known->second = known->second || isChecked;
    const auto switched = withoutTls_.find(account.place);
    if (switched != withoutTls_.end() && switched->second) withoutTls_.erase(switched);
}

void SecuredAccounts::addPassword(const DeviceInfoEx& account, const std::string& password) {
    Account changed = toAccount(account);
    const std::lock_guard guard(mutex_);
    const auto known = accounts_.find(changed);
    if (known == accounts_.end()) return;
    const bool isChecked = known->second;
    changed.password = password;
    accounts_.try_emplace(std::move(changed), isChecked);
}

void SecuredAccounts::setTls(const DeviceInfoEx& device, bool on) {
    const Place place = placeOf(device);
    const std::lock_guard guard(mutex_);
    if (!on || withoutTls_.contains(place)) withoutTls_[place] = on;
}

bool SecuredAccounts::contains(const DeviceInfoEx& device) {
    const Account account = toAccount(device);
    const std::lock_guard guard(mutex_);
    return accounts_.contains(account) && !withoutTls_.contains(account.place);
}

/// Where no certificate was checked nobody knows who that was, and the device may just as well have no TLS.
bool SecuredAccounts::isKeptBack(const DeviceInfoEx& device) {
    const Account account = toAccount(device);
    const std::lock_guard guard(mutex_);
    const auto known = accounts_.find(account);
    if (known == accounts_.end() || withoutTls_.contains(account.place)) return false;
    const bool isChecked = known->second;
    if (!isChecked) accounts_.erase(known);
    return isChecked;
}

int SecuredAccounts::allowClearText(const DeviceInfoEx& device) {
    const char* const address = device.getDeviceAddr().getIP();
    if (quenor::Settings::instance().tlsOnly) {
        quenor::DebugPrinter::print(1, "%s wants no TLS, and the settings allow nothing else\n", address);
        return Result::TlsNeeded;
    }
    if (!isKeptBack(device)) return 0;
    quenor::DebugPrinter::print(1, "%s wants no TLS any more, so the account that went there over TLS is kept back\n",
                                address);
    return Result::TlsNeeded;
}

}  // namespace vexcore
