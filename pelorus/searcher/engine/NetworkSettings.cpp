#include "pelorus/searcher/engine/NetworkSettings.h"

#include <algorithm>
#include <atomic>
#include <optional>
#include <utility>
#include <vector>

#include "base/text/PasswordField.h"
#include "pelorus/searcher/engine/CMSDeviceModifyer.h"
#include "pelorus/searcher/engine/DeviceLogin.h"
#include "platform/Neighbours.h"
#include "platform/NetAddress.h"
#include "platform/Thread.h"

namespace pelorus {
namespace {

constexpr int sessionOnly = 5;  // a type of device

constexpr int noThread = -12;
constexpr int missingKey = -663;
constexpr int notFound = -16;
constexpr int anotherDevice = -734;
constexpr int noAnswer = -213;

bool isWrongLogin(int result) { return result == -502 || result == -507 || result == -508; }
/// The network's own codes: no device has had a say.
bool isNoAnswer(int result) { return (result <= -200 && result > -300) || result == -501; }

/// Whether a router, if anything, leads to the device. Such a one can still be changed through the group.
bool isInOtherNetwork(const FoundDeviceInfo& device) {
    const auto address = quenor::NetAddress::parse(device.getIp(), 0, quenor::IPVersion::v4);
    return address && std::ranges::none_of(quenor::attachedNetworks(), [&](const auto& network) {
               return network.contains(address->ipv4Number());
           });
}

std::string hintForReading(int result, const FoundDeviceInfo& device) {
    if (isWrongLogin(result)) return "msg_ReadWrongLogin";
    const bool changeable = isNoAnswer(result) && device.getDeviceType() != sessionOnly && isInOtherNetwork(device);
    return changeable ? "msg_ReadOtherNetwork" : "msg_ReadFail";
}

std::string hintForChange(int result) {
    if (isWrongLogin(result)) return "msg_WrongLogin";
    if (result == anotherDevice) return "msg_AnotherDevice";
    return isNoAnswer(result) ? "msg_NoAnswer" : "msg_Refused";
}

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
    if (quenor::hasPasswordFieldKey()) result = wanted_ ? change() : read();
    login_.close();
    finish(result);
}

void NetworkSettings::Job::finish(int result) {
    step_ = Step::idle;
    outcome_.result = result;
    outcome_.wrongLogin = isWrongLogin(result);
    if (result == missingKey) {
        outcome_.hint = "msg_KeyLength";
    } else if (result != 0) {
        outcome_.hint = wanted_ ? hintForChange(result) : hintForReading(result, device_);
    }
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
    const int groupResult = device_.getDeviceType() == sessionOnly ? noAnswer : changeThroughGroup();
    int result = groupResult == 0 || cancelled_ ? groupResult : changeOverSession();
    // What the device has said through the group counts, when nobody or another one answers at its address.
    const bool isMet = !isNoAnswer(result) && result != anotherDevice;
    if (result != 0 && !isNoAnswer(groupResult) && (!isMet || isWrongLogin(groupResult))) result = groupResult;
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

}  // namespace pelorus
