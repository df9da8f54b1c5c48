#pragma once

#include "vexcore/RecordDirInfo.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/storage/RecordDirectory.h"

namespace vexcore {

// Between the records that applications know and the plain structs of this room.

/// False for a directory that nothing can be recorded into.
bool toSettings(const RecordDirInfo& info, DirectorySettings& settings);

inline RecordSource sourceOf(const RecordInfo& info) {
    return {info.getDeviceId(), info.getDeviceIP(), info.getCameraId()};
}
inline bool isSameCamera(const RecordInfo& one, const RecordInfo& other) {
    return sourceOf(one).isSameCamera(sourceOf(other));
}

}  // namespace vexcore
