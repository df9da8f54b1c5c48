#include "pelorus/searcher/engine/NetworkSettings.h"

#include <algorithm>
#include <atomic>
#include <optional>
#include <utility>
#include <vector>

#include "base/Results.h"
#include "base/text/PasswordField.h"
#include "base/text/Strings.h"
#include "pelorus/messages/DeviceSummaryInfo.h"
#include "pelorus/searcher/engine/CMSDeviceModifyer.h"
#include "pelorus/searcher/engine/DeviceLogin.h"
#include "platform/Neighbours.h"
#include "platform/NetAddress.h"
#include "platform/Thread.h"

namespace pelorus {
namespace {

constexpr int sessionOnly = 5;  // a type of device

bool isWrongLogin(int result) {
    return result == quenor::Result::DeviceFailed || result == quenor::Result::WrongUserName ||
           result == quenor::Result::WrongPassword;
}
bool isNoAnswer(int result) { return quenor::isOfNetwork(result) || result == quenor::Result::UnexpectedResponse; }

/// Whether a router, if anything, leads to the device. Such a one can still be changed through the group.
bool isInOtherNetwork(const FoundDeviceInfo& device) {
    const auto address = quenor::NetAddress::parse(device.getIp(), 0, quenor::IPVersion::v4);
    return address && std::ranges::none_of(quenor::attachedNetworks(), [&](const auto& network) {
               return network.contains(address->ipv4Number());
           });
}

std::string hintForReading(int result, const NetworkSettings::Access& access) {
    const FoundDeviceInfo& device = access.device.found;
    if (isWrongLogin(result)) return "msg_ReadWrongLogin";
    const bool hearsGroup = device.getDeviceType() != sessionOnly;
    if (hearsGroup && isNoAnswer(result) && isInOtherNetwork(device)) return "msg_ReadOtherNetwork";
    const bool isAnother = result == quenor::Result::InvalidDevice || (isNoAnswer(result) && !access.isAlone);
    if (isAnother) return hearsGroup ? "msg_ReadAnotherDevice" : "msg_AnotherDevice";
    return isNoAnswer(result) && access.wasShared ? "msg_ReadFormerOwner" : "msg_ReadFail";
}

std::string hintForChange(int result, bool wasSent) {
    if (isWrongLogin(result)) return "msg_WrongLogin";
    if (result == quenor::Result::InvalidDevice) return "msg_AnotherDevice";
    // Who has left its old address at once can't answer from there.
    if (isNoAnswer(result)) return wasSent ? "msg_NotConfirmed" : "msg_NoAnswer";
    if (wasSent) return "msg_Refused";
    switch (result) {
        case quenor::Result::NotFound:
            return "msg_NoSuchCard";
        case quenor::Result::NoThread:
            return "msg_NoThread";
        case quenor::Result::NotOpen:
            return "msg_NotOpen";
        default:
            return "msg_Refused";
    }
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
    Job(const Access& access, std::optional<HostNetwork> wanted, Done done);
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

    const Access access_;
    const FoundDeviceInfo& found_ = access_.device.found;
    const std::optional<HostNetwork> wanted_;
    const Done done_;

    Outcome outcome_;
    std::vector<HostNetwork> networks_;
    HostNetwork* network_ = nullptr;  // of the card by which the device was found
    bool wasSent_ = false;            // so that the result is the device's word about its new settings
    bool hasAnswered_ = false;        // over a session, itself

    std::atomic<Step> step_{Step::idle};
    std::atomic<bool> cancelled_{false};
    CMSDeviceModifyer modifyer_;
    DeviceLogin login_;
    quenor::Thread thread_;
};

NetworkSettings::Job::Job(const Access& access, std::optional<HostNetwork> wanted, Done done)
    : access_(access),
      wanted_(std::move(wanted)),
      done_(std::move(done)),
      login_(accessTo(access.device.found, access.account)) {
    outcome_.device = access.device;
    if (!thread_.start("NetworkSettings", [this] { run(); })) finish(quenor::Result::NoThread);
}

NetworkSettings::Job::~Job() {
    cancelled_ = true;
    modifyer_.interrupt();
    login_.interrupt();
    thread_.join();
}

void NetworkSettings::Job::run() {
    int result = quenor::Result::CannotEncipher;
    if (quenor::hasPasswordFieldKey()) result = wanted_ ? change() : read();
    login_.close();
    finish(result);
}

void NetworkSettings::Job::finish(int result) {
    step_ = Step::idle;
    outcome_.result = result;
    outcome_.wrongLogin = isWrongLogin(result);
    if (result == quenor::Result::CannotEncipher) {
        outcome_.hint = "msg_KeyLength";
    } else if (result != 0) {
        outcome_.hint = wanted_ ? hintForChange(result, wasSent_) : hintForReading(result, access_);
    }
    if (!cancelled_) done_(outcome_);
}

int NetworkSettings::Job::read() {
    if (const int result = logIn()) return result;
    if (const int result = readNetworks()) return result;
    outcome_.device.network = *network_;
    for (const HostNetwork& network : networks_) outcome_.device.cardAddresses.insert(network.getLocalIp());
    return 0;
}

int NetworkSettings::Job::change() {
    // Who has no id can't be named in the group, where all would obey.
    const bool hearsGroup = found_.getDeviceType() != sessionOnly && !found_.getDeviceId().empty();
    const int groupResult = hearsGroup ? changeThroughGroup() : quenor::Result::NothingReceived;
    int result = groupResult == 0 || cancelled_ ? groupResult : changeOverSession();
    // Told through the group, it may have left by now for its new address, and somebody else may answer at the old one.
    const bool hasSpoken = hasAnswered_ && !isNoAnswer(result) && result != quenor::Result::NotFound;
    const bool isTold = wasSent_ || hasSpoken;  // over the session, whatever it has refused in the group before
    if (result != 0 && modifyer_.wasSent() && !isTold) {
        result = groupResult;
        wasSent_ = true;
    }
    if (result == 0) outcome_.device.network = network_ ? *network_ : *wanted_;
    if (result == 0 && !wanted_->getDHCP()) outcome_.device.found.setIp(wanted_->getLocalIp());
    return result;
}

int NetworkSettings::Job::changeThroughGroup() {
    step_ = Step::askingGroup;
    return modifyer_.setHostNetwork(quenor::IPVersion::v4, *wanted_, access_.account,
                                    DeviceId().setId(found_.getDeviceId()));
}

int NetworkSettings::Job::changeOverSession() {
    if (const int result = logIn()) return result;
    if (const int result = readNetworks()) return result;
    network_->setDHCP(wanted_->getDHCP())
        .setGateway(wanted_->getGateway())
        .setLocalIp(wanted_->getLocalIp())
        .setLocalSubnetMask(wanted_->getLocalSubnetMask())
        .setPrimaryDNSIp(wanted_->getPrimaryDNSIp())
        .setSpareDNSIp(wanted_->getSpareDNSIp());
    step_ = Step::writing;
    outcome_.overSession = wasSent_ = true;
    return login_.setAllHostNetwork(networks_);
}

// New devices all have the same address, so another one may have answered.
int NetworkSettings::Job::logIn() {
    step_ = Step::loggingIn;
    hasAnswered_ = access_.isAlone;  // who refuses a login doesn't say who he is
    if (const int result = login_.open()) return result;
    DeviceSummaryInfo summary;
    const bool tells = login_.getDeviceSummaryInfo(summary) == 0 && !summary.getDeviceId().empty();
    // Some devices write their id in capitals here and in small letters there.
    const bool isRight =
        tells ? quenor::equalsIgnoreCase(summary.getDeviceId(), found_.getDeviceId()) : access_.isAlone;
    hasAnswered_ = isRight;
    return isRight ? 0 : quenor::Result::InvalidDevice;
}

int NetworkSettings::Job::readNetworks() {
    step_ = Step::reading;
    if (const int result = login_.getAllHostNetwork(networks_)) return result;
    const auto found = std::ranges::find(networks_, found_.getIp(), &HostNetwork::getLocalIp);
    if (found == networks_.end()) return quenor::Result::NotFound;
    network_ = &*found;
    return 0;
}

NetworkSettings::NetworkSettings() = default;
NetworkSettings::~NetworkSettings() = default;

void NetworkSettings::read(const Access& access, Done done) {
    cancel();
    job_ = std::make_unique<Job>(access, std::nullopt, std::move(done));
}

void NetworkSettings::change(const Access& access, const HostNetwork& wanted, Done done) {
    cancel();
    job_ = std::make_unique<Job>(access, wanted, std::move(done));
}

void NetworkSettings::cancel() { job_.reset(); }

NetworkSettings::Step NetworkSettings::getStep() const { return job_ ? job_->getStep() : Step::idle; }

}  // namespace pelorus
