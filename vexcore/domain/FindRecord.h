#pragma once

#include <algorithm>
#include <vector>

namespace vexcore {

/// Copies the first record that has the value. Without one the given record stays as it was.
template <class Record, class Value, class Getter>
bool findRecord(const std::vector<Record>& records, const Value& value, Getter getter, Record& found) {
    const auto at = std::ranges::find(records, value, getter);
    if (at == records.end()) return false;
    found = *at;
    return true;
}

}  // namespace vexcore
