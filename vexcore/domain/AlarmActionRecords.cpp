#include "dictionary/engine/BinaryForm.h"
#include "vexcore/AlarmOverlayAction.h"

namespace vexcore {

bool AlarmOverlayAction::writeBody(quenor::ByteWriter& out) const {
    out.write(CameraId_).write(OSDInfo_.getOSDType()).write(OSDInfo_.getOSDEnableFlag());
    out.write(OSDInfo_.getTopX()).write(OSDInfo_.getTopY()).writeCounted(std::string(OSDInfo_.getInfo()) + '\0');
    return true;
}

bool AlarmOverlayAction::readBody(quenor::ByteReader& in) { return in.read(CameraId_) && readBinary(in, OSDInfo_); }

}  // namespace vexcore
