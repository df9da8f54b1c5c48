#include "tests/vexcore/life/Ledger.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>

#include "base/time/DateTime.h"

namespace life {

Ledger* ledger;
int storyFile = -1;

int Camera::firstSince(std::int64_t moment) const {
    const auto first =
        std::partition_point(pictures, pictures + count, [&](const Picture& picture) { return picture.sent < moment; });
    return static_cast<int>(first - pictures);
}

void Camera::excuse(std::int64_t before, std::int64_t after) {
    for (int i = firstSince(machine->steady - before); i < count; ++i) pictures[i].isDue = pictures[i].isLocked;
    dueFrom = std::max(dueFrom, machine->steady + after);
}

void Ledger::excuse(std::int64_t before, std::int64_t after) {
    for (Camera& camera : *this) camera.excuse(before, after);
}

std::string textOf(std::int64_t time) { return quenor::secondsToString(static_cast<std::uint32_t>(time / Second)); }

void note(const std::string& text) {
    char time[40];
    std::snprintf(time, sizeof time, "%9.3f ", static_cast<double>(machine->steady - Hour) / Second);
    const std::string line = time + text + "\n";
    if (storyFile >= 0 && write(storyFile, line.data(), line.size()) < 0) storyFile = -1;
}

}  // namespace life
