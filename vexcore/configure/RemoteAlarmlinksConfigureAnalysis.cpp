#include "vexcore/AbnormalSpeedParam.h"
#include "vexcore/AdvancedParam.h"
#include "vexcore/CameraMovedParam.h"
#include "vexcore/CameraTamperParam.h"
#include "vexcore/ConverseParam.h"
#include "vexcore/IntelligenceAnalyseAbility.h"
#include "vexcore/LoiterParam.h"
#include "vexcore/MotionDetectionParamV3.h"
#include "vexcore/MultiLoiterParam.h"
#include "vexcore/MultiTripWireParam.h"
#include "vexcore/NoParkingParam.h"
#include "vexcore/ObjectLeftParam.h"
#include "vexcore/ObjectMovedParam.h"
#include "vexcore/PerimeterParam.h"
#include "vexcore/RemoteAlarmlinksConfigure.h"
#include "vexcore/SignalBadParam.h"
#include "vexcore/TripWireParam.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

int RemoteAlarmlinksConfigure::getMotionDetectionParamV3(MotionDetectionParamV3& out) {
    MotionDetectionParamV3 read;
    const int result = device().get(200, {}, read);
    if (result != 0) return result;
    read.setSensitivity(out.getSensitivity());  // devices don't tell it
    out = read;
    return 0;
}

// clang-format off

int RemoteAlarmlinksConfigure::getIntelligenceAnalyseAbility(IntelligenceAnalyseAbility& out) { return device().get(203, {}, out); }
int RemoteAlarmlinksConfigure::setMotionDetectionParamV3(const MotionDetectionParamV3& in) { return device().set(200, {}, in); }
int RemoteAlarmlinksConfigure::setTripWireParam(const TripWireParam& in) { return device().set(201, {}, in); }
int RemoteAlarmlinksConfigure::getTripWireParam(TripWireParam& out) { return device().get(201, {}, out); }
int RemoteAlarmlinksConfigure::setCameraTamperParam(const CameraTamperParam& in) { return device().set(202, {}, in); }
int RemoteAlarmlinksConfigure::getCameraTamperParam(CameraTamperParam& out) { return device().get(202, {}, out); }
int RemoteAlarmlinksConfigure::setPerimeterParam(const PerimeterParam& in) { return device().set(204, {}, in); }
int RemoteAlarmlinksConfigure::getPerimeterParam(PerimeterParam& out) { return device().get(204, {}, out); }
int RemoteAlarmlinksConfigure::setMultiTripWireParam(const MultiTripWireParam& in) { return device().set(205, {}, in); }
int RemoteAlarmlinksConfigure::getMultiTripWireParam(MultiTripWireParam& out) { return device().get(205, {}, out); }
int RemoteAlarmlinksConfigure::setLoiterParam(const LoiterParam& in) { return device().set(206, {}, in); }
int RemoteAlarmlinksConfigure::getLoiterParam(LoiterParam& out) { return device().get(206, {}, out); }
int RemoteAlarmlinksConfigure::setMultiLoiterParam(const MultiLoiterParam& in) { return device().set(207, {}, in); }
int RemoteAlarmlinksConfigure::getMultiLoiterParam(MultiLoiterParam& out) { return device().get(207, {}, out); }
int RemoteAlarmlinksConfigure::setObjectLeftParam(const ObjectLeftParam& in) { return device().set(208, {}, in); }
int RemoteAlarmlinksConfigure::getObjectLeftParam(ObjectLeftParam& out) { return device().get(208, {}, out); }
int RemoteAlarmlinksConfigure::setObjectMovedParam(const ObjectMovedParam& in) { return device().set(209, {}, in); }
int RemoteAlarmlinksConfigure::getObjectMovedParam(ObjectMovedParam& out) { return device().get(209, {}, out); }
int RemoteAlarmlinksConfigure::setAbnormalSpeedParam(const AbnormalSpeedParam& in) { return device().set(210, {}, in); }
int RemoteAlarmlinksConfigure::getAbnormalSpeedParam(AbnormalSpeedParam& out) { return device().get(210, {}, out); }
int RemoteAlarmlinksConfigure::setConverseParam(const ConverseParam& in) { return device().set(211, {}, in); }
int RemoteAlarmlinksConfigure::getConverseParam(ConverseParam& out) { return device().get(211, {}, out); }
int RemoteAlarmlinksConfigure::setNoParkingParam(const NoParkingParam& in) { return device().set(212, {}, in); }
int RemoteAlarmlinksConfigure::getNoParkingParam(NoParkingParam& out) { return device().get(212, {}, out); }
int RemoteAlarmlinksConfigure::setCameraMovedParam(const CameraMovedParam& in) { return device().set(213, {}, in); }
int RemoteAlarmlinksConfigure::getCameraMovedParam(CameraMovedParam& out) { return device().get(213, {}, out); }
int RemoteAlarmlinksConfigure::setAdvancedParam(const AdvancedParam& in) { return device().set(214, {}, in); }
int RemoteAlarmlinksConfigure::getAdvancedParam(AdvancedParam& out) { return device().get(214, {}, out); }
int RemoteAlarmlinksConfigure::setSignalBadParam(const SignalBadParam& in) { return device().set(215, {}, in); }
int RemoteAlarmlinksConfigure::getSignalBadParam(SignalBadParam& out) { return device().get(215, {}, out); }

// clang-format on

}  // namespace vexcore
