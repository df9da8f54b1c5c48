#pragma once

#include "vexcore/RecordDirInfo.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/archive/DirectorySettings.h"
#include "vexcore/archive/RecordChoice.h"

namespace vexcore {

// Between the records that applications know and the plain structs of this room.

/// False for a directory that nothing can be recorded into.
bool toSettings(const RecordDirInfo& info, DirectorySettings& settings);

inline RecordSource sourceOf(const RecordInfo& info) {
    return {info.getDeviceId(), info.getDeviceIP(), info.getCameraId()};
}

/// The cameras that an application asks for: an empty text and camera 0 are any.
CameraChoice camerasOf(const RecordSource& wanted);
/// The one that it asks for, at all its addresses when it names none.
CameraChoice cameraOf(const RecordSource& wanted);
/// An end of 0 is none.
TimeSpan timeOf(std::int64_t begin, std::int64_t end);
inline TimeSpan timeOf(const RecordInfo& info) { return timeOf(info.getRecordBeginTime(), info.getRecordEndTime()); }

inline bool isSameCamera(const RecordInfo& one, const RecordInfo& other) {
    return sourceOf(one).isSameCamera(sourceOf(other));
}

}  // namespace vexcore
