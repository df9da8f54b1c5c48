#include "vexcore/recording/RecordErrorText.h"

#include <algorithm>
#include <iterator>

namespace vexcore {
namespace {

// People search logs for these texts: they keep each letter.
constexpr struct {
    int code;
    const char* text;
} Texts[] = {
    {-771, "create recordfile failed"},
    {-770, "create recorddir failed"},
    {-769, "caate recordfile name failed"},
    {-768, "hasn't find useable dir"},
    {-767, "create indexfile failed"},
    {-766, "recorddir is not uesable"},
    {-756, "clear space failed"},
    {-755, "no recorddir in the group"},
    {-739, "IO ERROR"},
    {-721, "recordfile has not open"},
    {-714, "stop for recordDir is full"},
    {-713, "no recorddir for write"},
    {-712, "read recordfile failed"},
    {-711, "get recordfile length failed"},
    {-710, "replace recordfile failed"},
    {-709, "get earlist recordfile failed"},
    {-708, "not set record root"},
    {-707, "recordfile reach the maxsize"},
    {-706, "read indexfile failed"},
    {-705, "open indexfile failed"},
    {-704, "write indexfile failed"},
    {-703, "write recordfile failed"},
    {-702, "open recordfile failed"},
    {-701, "recordDir has no space"},
    {-2, "no memory was left"},
};

}  // namespace

const char* recordErrorText(int code) {
    const auto found =
        std::find_if(std::begin(Texts), std::end(Texts), [code](const auto& t) { return t.code == code; });
    return found == std::end(Texts) ? "unkown ErrMessage" : found->text;
}

}  // namespace vexcore
