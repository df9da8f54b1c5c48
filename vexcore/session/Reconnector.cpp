#include "vexcore/session/Reconnector.h"

#include <utility>

#include "vexcore/Results.h"
#include "vexcore/session/Refusals.h"
#include "vexcore/session/SecuritySessionManager.h"

namespace vexcore {

void Reconnector::begin() {
    isEnded_ = false;
    isRepeated_ = false;
}

void Reconnector::end() {
    std::shared_ptr<SecuritySession> last;
    {
        const std::lock_guard guard(mutex_);
        isEnded_ = true;
        last = std::exchange(session_, nullptr);
    }
    if (!last) return;
    last->wake();
    SecuritySessionManager::getInstance()->leave(last);
}

std::shared_ptr<SecuritySession> Reconnector::hold(const DeviceInfoEx& device) {
    SecuritySessionManager& logins = *SecuritySessionManager::getInstance();
    std::shared_ptr<SecuritySession> former, present;
    {
        const std::lock_guard guard(mutex_);
        if (isEnded_) return nullptr;
        if (!session_ || device_ != device) {
            former = std::exchange(session_, logins.join(device));
            device_ = device;
        }
        present = session_;
    }
    if (former) logins.leave(former);
    return present;
}

int Reconnector::connect(const DeviceInfoEx& device, const std::function<int()>& open) {
    using Wish = SecuritySession::Wish;
    const auto session = hold(device);
    if (!session) return Result::NotOpen;
    const Wish wish = isRepeated_.exchange(true) ? Wish::repeated : Wish::begun;
    if (const int result = session->secure({isEnded_, {}}, wish)) return result;
    return open();
}

std::int64_t Reconnector::pauseAfter(int code, std::int64_t usual) {
    refusalsInARow_ = refusalOf(code) == Refusal::none ? 0 : refusalsInARow_ + 1;
    if (refusalOf(code) == Refusal::ofAccount) {
        const std::lock_guard guard(mutex_);
        const std::int64_t left = session_ ? session_->getPause() : 0;
        if (left > 0) return left;  // with all others of the account
    }
    return vexcore::pauseAfter(code, refusalsInARow_, usual);
}

std::string Reconnector::getOtherId() const {
    const std::lock_guard guard(mutex_);
    return session_ ? session_->getOtherId() : std::string();
}

}  // namespace vexcore
