#pragma once

namespace vexcore {

/// Why a camera is recorded, or a picture taken: by plan (0, 0), by hand (0, 1), or an alarm with its major and minor
/// type.
struct RecordReason {
    int majorType = 0, minorType = 0;
    bool operator==(const RecordReason&) const = default;
};

}  // namespace vexcore
