#include "vexcore/session/Refusals.h"

#include <algorithm>

namespace vexcore {
namespace {

constexpr std::int64_t second = 1'000'000;

constexpr struct {
    int code;
    Refusal meaning;
} meanings[] = {
    {-2, Refusal::none},     // this computer has no memory
    {-12, Refusal::none},    // or no thread to give
    {-15, Refusal::isBusy},  // with another log-in, for as long as we wait
    {-18, Refusal::none},    // TLS is needed, and the device wants none
    {-20, Refusal::none},    // no connection over TLS
    {-503, Refusal::none},   // closed here
    {-507, Refusal::ofAccount}, {-508, Refusal::ofAccount}, {-511, Refusal::isBusy},
    {-515, Refusal::ofAccount}, {-516, Refusal::isBusy},    {-517, Refusal::isBusy},
};

}  // namespace

Refusal refusalOf(int code) {
    for (const auto& known : meanings) {
        if (known.code == code) return known.meaning;
    }
    const bool isOfNetwork = code <= -200 && code > -300;
    return code == 0 || isOfNetwork ? Refusal::none : Refusal::other;
}

std::int64_t pauseAfter(int code, int refusalsInARow, std::int64_t usual) {
    constexpr std::int64_t longestWhileBusy = 30 * second, otherwise = 60 * second;
    switch (refusalOf(code)) {
        case Refusal::none:
            return usual;
        case Refusal::isBusy:
            return std::min(second << std::clamp(refusalsInARow - 1, 0, 5), longestWhileBusy);
        default:
            return otherwise;
    }
}

}  // namespace vexcore
