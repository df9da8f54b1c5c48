#include "vexcore/archive/DirectorySettings.h"

#include <algorithm>
#include <map>

namespace vexcore {

std::vector<DirectorySettings> joinFolders(const std::vector<DirectorySettings>& named) {
    std::vector<DirectorySettings> joined;
    std::map<std::string, std::int64_t> spaces;
    for (const DirectorySettings& next : named) {
        if (!next.takesRecordings()) continue;
        const auto same = std::find_if(joined.begin(), joined.end(), [&](const DirectorySettings& known) {
            return known.root == next.root && known.group == next.group;
        });
        same != joined.end() ? * same = next : joined.emplace_back(next);
    }
    for (const DirectorySettings& each : joined) {
        const auto [space, isNew] = spaces.try_emplace(each.root, each.usableSpace);
        if (isNew) continue;
        const bool takesAll = space->second == 0 || each.usableSpace == 0;
        space->second = takesAll ? 0 : space->second + each.usableSpace;
    }
    for (DirectorySettings& each : joined) each.usableSpace = spaces[each.root];
    return joined;
}

}  // namespace vexcore
