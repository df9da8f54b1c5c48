#include "dictionary/engine/BinaryForm.h"
#include "vexcore/AlarmOverlayAction.h"
#include "vexcore/AlarmRecordAction.h"

namespace vexcore {

bool AlarmRecordAction::operator==(const AlarmRecordAction& other) const {
    return CameraId_ == other.CameraId_ && EventTypeId_ == other.EventTypeId_ &&
           PreRecordTime_ == other.PreRecordTime_ && RecordTime_ == other.RecordTime_ &&
           EnableRecordAudio_ == other.EnableRecordAudio_;
}

bool AlarmOverlayAction::operator==(const AlarmOverlayAction& other) const {
    return CameraId_ == other.CameraId_ && EventTypeId_ == other.EventTypeId_ && OSDInfo_ == other.OSDInfo_;
}

bool AlarmOverlayAction::writeBody(quenor::ByteWriter& out) const {
    out.write(CameraId_).write(OSDInfo_.getOSDType()).write(OSDInfo_.getOSDEnableFlag());
    out.write(OSDInfo_.getTopX()).write(OSDInfo_.getTopY()).writeCounted(std::string(OSDInfo_.getInfo()) + '\0');
    return true;
}

bool AlarmOverlayAction::readBody(quenor::ByteReader& in) { return in.read(CameraId_) && readBinary(in, OSDInfo_); }

}  // namespace vexcore
