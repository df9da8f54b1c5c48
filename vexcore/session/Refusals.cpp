#include "vexcore/session/Refusals.h"

#include "platform/TimeUnits.h"

#include <algorithm>

#include "vexcore/Results.h"

namespace vexcore {
namespace {

constexpr struct {
    int code;
    Refusal meaning;
} meanings[] = {
    {Result::NoRoom, Refusal::none},         // this computer has no memory
    {Result::NoThread, Refusal::none},       // or no thread to give
    {Result::TookTooLong, Refusal::isBusy},  // with another log-in, for as long as we wait
    {Result::TlsNeeded, Refusal::none},      // TLS is needed, and the device wants none
    {Result::TlsFailed, Refusal::none},      // no connection over TLS
    {Result::NotOpen, Refusal::none},        // closed here
    {Result::WrongUserName, Refusal::ofAccount},
    {Result::WrongPassword, Refusal::ofAccount},
    {Result::TooManyConnections, Refusal::isBusy},
    {Result::UserLocked, Refusal::ofAccount},
    {Result::UserLoggedInElsewhere, Refusal::isBusy},
    {Result::LoginUnderWay, Refusal::isBusy},
};

}  // namespace

Refusal refusalOf(int code) {
    for (const auto& known : meanings) {
        if (known.code == code) return known.meaning;
    }
    return code == 0 || quenor::isOfNetwork(code) ? Refusal::none : Refusal::other;
}

std::int64_t pauseAfter(int code, int refusalsInARow, std::int64_t usual) {
    constexpr std::int64_t longestWhileBusy = 30 * quenor::Second, otherwise = 60 * quenor::Second;
    switch (refusalOf(code)) {
        case Refusal::none:
            return usual;
        case Refusal::isBusy:
            return std::min(quenor::Second << std::clamp(refusalsInARow - 1, 0, 5), longestWhileBusy);
        default:
            return otherwise;
    }
}

}  // namespace vexcore
