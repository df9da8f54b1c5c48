#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace vexcore {

/// What the name of a picture tells, on devices and here: "gate_10.0.0.7_2_20240131235959089_1.jpg".
struct SnapshotName {
    std::string deviceId;
    std::string deviceIp;
    int camera = 0;
    std::int64_t time = 0;  // milliseconds
    int policyType = 0;     // why it was taken, in bits

    std::string toString() const;
    /// Reads it from its end, since an id may hold "_" too. Nothing for a name of another form.
    static std::optional<SnapshotName> parse(const std::string& name);
};

}  // namespace vexcore
