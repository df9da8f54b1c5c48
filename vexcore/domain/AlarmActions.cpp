#include "dictionary/engine/BinaryForm.h"
#include "vexcore/AlarmRecordAction.h"

namespace vexcore {

bool AlarmRecordAction::operator==(const AlarmRecordAction& other) const {
    return CameraId_ == other.CameraId_ && EventTypeId_ == other.EventTypeId_ &&
           PreRecordTime_ == other.PreRecordTime_ && RecordTime_ == other.RecordTime_ &&
           EnableRecordAudio_ == other.EnableRecordAudio_;
}

}  // namespace vexcore
