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

void SecuredAccounts::remember(const DeviceInfoEx& device) {
    if (!quenor::Settings::instance().tlsCheckPeer) return;
    const Place place = placeOf(device);
    const std::lock_guard guard(mutex_);
    accounts_.emplace(place, device.getUserID(), device.getPassword());
    const auto switched = withoutTls_.find(place);
    if (switched != withoutTls_.end() && switched->second) withoutTls_.erase(switched);
}

void SecuredAccounts::addPassword(const DeviceInfoEx& account, const std::string& password) {
    const Place place = placeOf(account);
    const std::lock_guard guard(mutex_);
    if (!accounts_.contains({place, account.getUserID(), account.getPassword()})) return;
    accounts_.emplace(place, account.getUserID(), password);
}

void SecuredAccounts::setTls(const DeviceInfoEx& device, bool on) {
    const Place place = placeOf(device);
    const std::lock_guard guard(mutex_);
    if (!on || withoutTls_.contains(place)) withoutTls_[place] = on;
}

bool SecuredAccounts::contains(const DeviceInfoEx& account) {
    const Place place = placeOf(account);
    const std::lock_guard guard(mutex_);
    return accounts_.contains({place, account.getUserID(), account.getPassword()}) && !withoutTls_.contains(place);
}

int SecuredAccounts::allowClearText(const DeviceInfoEx& device) {
    const char* const address = device.getDeviceAddr().getIP();
    if (quenor::Settings::instance().tlsOnly) {
        quenor::DebugPrinter::print(1, "%s wants no TLS, and the settings allow nothing else\n", address);
        return Result::TlsNeeded;
    }
    if (!contains(device)) return 0;
    quenor::DebugPrinter::print(1, "%s wants no TLS any more, so the account that went there over TLS is kept back\n",
                                address);
    return Result::TlsNeeded;
}

}  // namespace vexcore
