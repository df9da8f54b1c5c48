#include "pelorus/searcher/engine/NetworkSettings.h"

#include <algorithm>
#include <atomic>
#include <optional>
#include <utility>
#include <vector>

#include "base/Settings.h"
#include "pelorus/controller/FieldProtection.h"
#include "pelorus/searcher/engine/CMSDeviceModifyer.h"
#include "pelorus/searcher/engine/DeviceLogin.h"
#include "platform/Thread.h"

namespace pelorus {
namespace {

constexpr int sessionOnly = 5;  // a type of device

constexpr int noThread = -12;
constexpr int missingKey = -663;
constexpr int notFound = -16;
constexpr int anotherDevice = -734;

bool isWrongLogin(int result) { return result == -502 || result == -507 || result == -508; }

DeviceInfoEx accessTo(const FoundDeviceInfo& device, const User& account) {
    return DeviceInfoEx()
        .setDeviceAddr(InetAddr().setIP(device.getIp()).setPORT(device.getControlPort()).setIPProtoVer(1))
        .setUserID(account.getUserName())
        .setPassword(account.getPassword());
}

}  // namespace

/// One reading or, with wanted settings, one change.
class NetworkSettings::Job {
public:
    Job(const FoundDeviceInfo& device, const User& account, std::optional<HostNetwork> wanted, Done done);
    ~Job();

    Step getStep() const { return step_; }

private:
    void run();
    void finish(int result);
    int read();
    int change();
    int changeThroughGroup();
    int changeOverSession();
    int logIn();
    int readNetworks();

    const FoundDeviceInfo device_;
    const User account_;
    const std::optional<HostNetwork> wanted_;
    const Done done_;

    Outcome outcome_;
    std::vector<HostNetwork> networks_;
    HostNetwork* network_ = nullptr;  // the one by which the device was found

    std::atomic<Step> step_{Step::idle};
    std::atomic<bool> cancelled_{false};
    CMSDeviceModifyer modifyer_;
    DeviceLogin login_;
    quenor::Thread thread_;
};

NetworkSettings::Job::Job(const FoundDeviceInfo& device, const User& account, std::optional<HostNetwork> wanted,
                          Done done)
    : device_(device),
      account_(account),
      wanted_(std::move(wanted)),
      done_(std::move(done)),
      login_(accessTo(device, account)) {
    outcome_.device = device;
    if (!thread_.start("NetworkSettings", [this] { run(); })) finish(noThread);
}

NetworkSettings::Job::~Job() {
    cancelled_ = true;
    modifyer_.interrupt();
    login_.interrupt();
    thread_.join();
}

void NetworkSettings::Job::run() {
    int result = missingKey;
    if (enciphered(account_)) result = wanted_ ? change() : read();
    // Without a key only an empty login can be sent; it was refused for want of the right one.
    if (isWrongLogin(result) && quenor::Settings::instance().passwordFieldKey.empty()) result = missingKey;
    login_.close();
    finish(result);
}

void NetworkSettings::Job::finish(int result) {
    step_ = Step::idle;
    outcome_.result = result;
    outcome_.hint = hintFor(result);
    if (!cancelled_) done_(outcome_);
}

int NetworkSettings::Job::read() {
    if (const int result = logIn()) return result;
    if (const int result = readNetworks()) return result;
    outcome_.network = *network_;
    return 0;
}

int NetworkSettings::Job::change() {
    if (device_.getDeviceId().empty()) return notFound;
    const int groupResult = device_.getDeviceType() == sessionOnly ? notFound : changeThroughGroup();
    int result = groupResult == 0 || cancelled_ ? groupResult : changeOverSession();
    // The device itself has refused the login, whoever it may be that answers at its address.
    if (result != 0 && isWrongLogin(groupResult)) result = groupResult;
    if (result == 0 && !wanted_->getDHCP()) outcome_.device.setIp(wanted_->getLocalIp());
    return result;
}

int NetworkSettings::Job::changeThroughGroup() {
    step_ = Step::askingGroup;
    return modifyer_.setHostNetwork(quenor::IPVersion::v4, *wanted_, account_, DeviceId().setId(device_.getDeviceId()));
}

// New devices all have the same address, so this may be another one.
int NetworkSettings::Job::changeOverSession() {
    if (const int result = logIn()) return result;
    std::string id;
    if (const int result = login_.getDeviceId(id)) return result;
    if (id != device_.getDeviceId()) return anotherDevice;
    if (const int result = readNetworks()) return result;
    network_->setDHCP(wanted_->getDHCP())
        .setGateway(wanted_->getGateway())
        .setLocalIp(wanted_->getLocalIp())
        .setLocalSubnetMask(wanted_->getLocalSubnetMask())
        .setPrimaryDNSIp(wanted_->getPrimaryDNSIp())
        .setSpareDNSIp(wanted_->getSpareDNSIp());
    step_ = Step::writing;
    outcome_.overSession = true;
    return login_.setAllHostNetwork(networks_);
}

int NetworkSettings::Job::logIn() {
    step_ = Step::loggingIn;
    return login_.open();
}

int NetworkSettings::Job::readNetworks() {
    step_ = Step::reading;
    if (const int result = login_.getAllHostNetwork(networks_)) return result;
    const auto found = std::ranges::find(networks_, device_.getIp(), &HostNetwork::getLocalIp);
    if (found == networks_.end()) return notFound;
    network_ = &*found;
    return 0;
}

NetworkSettings::NetworkSettings() = default;
NetworkSettings::~NetworkSettings() = default;

void NetworkSettings::read(const FoundDeviceInfo& device, const User& account, Done done) {
    cancel();
    job_ = std::make_unique<Job>(device, account, std::nullopt, std::move(done));
}

void NetworkSettings::change(const FoundDeviceInfo& device, const User& account, const HostNetwork& wanted, Done done) {
    cancel();
    job_ = std::make_unique<Job>(device, account, wanted, std::move(done));
}

void NetworkSettings::cancel() { job_.reset(); }

NetworkSettings::Step NetworkSettings::getStep() const { return job_ ? job_->getStep() : Step::idle; }

std::string NetworkSettings::hintFor(int result) {
    if (result == 0) return "";
    if (result == missingKey) {
        return "No cipher key is set, so the user name and password can't be sent. Write the key of your devices, 36 "
               "characters, behind CipherKey in SearcherToolConfig.ini.";
    }
    if (result == anotherDevice) {
        return "Another device answers at this address, so nothing was written to it. Give the devices different "
               "addresses or connect them one at a time.";
    }
    if (isWrongLogin(result)) {
        return "For Getting subnet mask and gateway,the device need to fill in the correct user name and password";
    }
    return "For Getting subnet mask and gateway,the device need to work in the same gateway.";
}

}  // namespace pelorus
