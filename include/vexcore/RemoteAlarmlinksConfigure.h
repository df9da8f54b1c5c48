#pragma once

#include <cstdint>
#include <vector>

#include "vexcore/RemoteObject.h"

namespace vexcore {

class AbnormalSpeedParam;
class AdvancedParam;
class AlarmIOEvent;
class AlarmParam;
class AlarmServiceParam;
class CameraMovedParam;
class CameraTamperParam;
class ConverseParam;
class DiskAlarmParam;
class DiskAlarmParamV2;
class IntelligenceAnalyseAbility;
class LoiterParam;
class MotionDetectionEvent;
class MotionDetectionEventV2;
class MotionDetectionParamV3;
class MultiLoiterParam;
class MultiTripWireParam;
class NetworkAlarmParam;
class NoParkingParam;
class ObjectLeftParam;
class ObjectMovedParam;
class OcclusionDetectionEvent;
class PIRAlarmEvent;
class PerimeterParam;
class SignalBadParam;
class TripWireParam;

/// What raises an alarm at a device, and what an alarm then does.
class VEXCORE_API RemoteAlarmlinksConfigure : public virtual RemoteObject {
public:
    RemoteAlarmlinksConfigure() = default;
    explicit RemoteAlarmlinksConfigure(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteAlarmlinksConfigure(const DeviceInfoEx& device) : RemoteObject(device) {}

    // Alarm inputs and outputs
    int setAlarmIOEvent(int id, const AlarmIOEvent& event, std::uint8_t kind = ownKind);
    int getAlarmIOEvent(int id, AlarmIOEvent& event, std::uint8_t kind = ownKind);
    int setAllAlarmIOEvent(const std::vector<AlarmIOEvent>& events, std::uint8_t kind = ownKind);
    int getAllAlarmIOEvent(std::vector<AlarmIOEvent>& events, std::uint8_t kind = ownKind);
    int setAlarmOut(int id, int type, int state);
    int getAlarmOut(int id, int type, int& state);
    int manualAlarm(int type, int state, const std::vector<int>& ids);

    // What else raises an alarm, and where alarms are reported. Intervals in seconds.
    int setAlarmServiceParam(int ip, const AlarmServiceParam& param);
    int getAlarmServiceParam(int ip, AlarmServiceParam& param);
    int setAlarmParam(const AlarmParam& param);
    int getAlarmParam(AlarmParam& param);
    int setDiskAlarmParam(const DiskAlarmParam& param);
    int getDiskAlarmParam(DiskAlarmParam& param);
    int setDiskAlarmParamV2(const DiskAlarmParamV2& param);
    int getDiskAlarmParamV2(DiskAlarmParamV2& param);
    int setNetworkAlarmParam(const NetworkAlarmParam& param);
    int getNetworkAlarmParam(NetworkAlarmParam& param);

    // What a camera notices by itself
    int setMotionDetectionEvent(int camera, const MotionDetectionEvent& event);
    int getMotionDetectionEvent(int camera, MotionDetectionEvent& event);
    int setAllMotionDetectionEvent(const std::vector<MotionDetectionEvent>& events);
    int getAllMotionDetectionEvent(std::vector<MotionDetectionEvent>& events);
    int setMotionDetectionEventV2(int camera, const MotionDetectionEventV2& event);
    int getMotionDetectionEventV2(int camera, MotionDetectionEventV2& event);
    int setAllMotionDetectionEventV2(const std::vector<MotionDetectionEventV2>& events);
    int getAllMotionDetectionEventV2(std::vector<MotionDetectionEventV2>& events);
    int setOcclusionDetectionEvent(int camera, const OcclusionDetectionEvent& event);
    int getOcclusionDetectionEvent(int camera, OcclusionDetectionEvent& event);
    int setAllOcclusionDetectionEvent(const std::vector<OcclusionDetectionEvent>& events);
    int getAllOcclusionDetectionEvent(std::vector<OcclusionDetectionEvent>& events);
    int setPIRAlarmEvent(int camera, const PIRAlarmEvent& event);
    int getPIRAlarmEvent(int camera, PIRAlarmEvent& event);
    int setAllPIRAlarmEvent(const std::vector<PIRAlarmEvent>& events);
    int getAllPIRAlarmEvent(std::vector<PIRAlarmEvent>& events);

    // Analysis of what cameras see
    int getIntelligenceAnalyseAbility(IntelligenceAnalyseAbility& ability);
    int setMotionDetectionParamV3(const MotionDetectionParamV3& param);
    int getMotionDetectionParamV3(MotionDetectionParamV3& param);
    int setTripWireParam(const TripWireParam& param);
    int getTripWireParam(TripWireParam& param);
    int setCameraTamperParam(const CameraTamperParam& param);
    int getCameraTamperParam(CameraTamperParam& param);
    int setPerimeterParam(const PerimeterParam& param);
    int getPerimeterParam(PerimeterParam& param);
    int setMultiTripWireParam(const MultiTripWireParam& param);
    int getMultiTripWireParam(MultiTripWireParam& param);
    int setLoiterParam(const LoiterParam& param);
    int getLoiterParam(LoiterParam& param);
    int setMultiLoiterParam(const MultiLoiterParam& param);
    int getMultiLoiterParam(MultiLoiterParam& param);
    int setObjectLeftParam(const ObjectLeftParam& param);
    int getObjectLeftParam(ObjectLeftParam& param);
    int setObjectMovedParam(const ObjectMovedParam& param);
    int getObjectMovedParam(ObjectMovedParam& param);
    int setAbnormalSpeedParam(const AbnormalSpeedParam& param);
    int getAbnormalSpeedParam(AbnormalSpeedParam& param);
    int setConverseParam(const ConverseParam& param);
    int getConverseParam(ConverseParam& param);
    int setNoParkingParam(const NoParkingParam& param);
    int getNoParkingParam(NoParkingParam& param);
    int setCameraMovedParam(const CameraMovedParam& param);
    int getCameraMovedParam(CameraMovedParam& param);
    int setAdvancedParam(const AdvancedParam& param);
    int getAdvancedParam(AdvancedParam& param);
    int setSignalBadParam(const SignalBadParam& param);
    int getSignalBadParam(SignalBadParam& param);
};

}  // namespace vexcore
