#pragma once

#include <vector>

#include "vexcore/RemoteObject.h"

namespace vexcore {

class BlindAreaParam;
class BlindAreaParamV2;

/// The parts of a picture that a camera hides.
class VEXCORE_API RemoteBlindAreaConfigure : public virtual RemoteObject {
public:
    RemoteBlindAreaConfigure() = default;
    explicit RemoteBlindAreaConfigure(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteBlindAreaConfigure(const DeviceInfoEx& device) : RemoteObject(device) {}

    int setBlindAreaParam(int camera, const BlindAreaParam& area);
    int getBlindAreaParam(int camera, BlindAreaParam& area);
    int setAllBlindAreaParam(const std::vector<BlindAreaParam>& areas);
    int getAllBlindAreaParam(std::vector<BlindAreaParam>& areas);
    // The second version: areas have ids.
    int addBlindAreaParamV2(int camera, const BlindAreaParamV2& area);
    int modifyBlindAreaParamV2(int camera, const BlindAreaParamV2& area);
    int deleteBlindAreaParamV2(int camera, const BlindAreaParamV2& area);
    int deleteAllBlindAreaParamV2(int camera);
    int getBlindAreaParamV2(int camera, int areaId, BlindAreaParamV2& area);
    int getAllBlindAreaParamV2(int camera, std::vector<BlindAreaParamV2>& areas);
    /// Turns the camera to it.
    int gotoBlindAreaParamV2(int camera, int areaId);
};

}  // namespace vexcore
