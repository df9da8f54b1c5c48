#include "pelorus/domain/PrivilegeChannel.h"

#include <string_view>
#include <utility>

#include "base/text/Numbers.h"

namespace pelorus {
namespace {

constexpr std::string_view mark = "_CH";

}  // namespace

void appendChannelSuffix(const std::string& name, std::int32_t channel, std::string& result) {
    result = name + std::string(mark) + std::to_string(channel);
}

bool splitChannelSuffix(const std::string& name, std::string& base, std::int32_t& channel) {
    const std::size_t at = name.rfind(mark);
    if (at == std::string::npos) return false;
    const std::int64_t number = quenor::leadingInteger(std::string_view(name).substr(at + mark.size()));
    if (!std::in_range<std::int32_t>(number)) return false;
    channel = static_cast<std::int32_t>(number);
    base = name.substr(0, at);
    return true;
}

}  // namespace pelorus
