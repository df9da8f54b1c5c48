#pragma once

#include <vector>

#include "vexcore/RemoteObject.h"

namespace vexcore {

class UserDefineParam;

/// A store for an application's own parameters on a device.
class VEXCORE_API RemoteUserDefineParamConfigure : public virtual RemoteObject {
public:
    RemoteUserDefineParamConfigure() = default;
    explicit RemoteUserDefineParamConfigure(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteUserDefineParamConfigure(const DeviceInfoEx& device) : RemoteObject(device) {}
    RemoteUserDefineParamConfigure(const RemoteUserDefineParamConfigure&) = delete;
    RemoteUserDefineParamConfigure(RemoteUserDefineParamConfigure&&) noexcept = default;
    RemoteUserDefineParamConfigure& operator=(const RemoteUserDefineParamConfigure&) = delete;

    void setDeviceInfo(const DeviceInfo& device) { setDeivceInfo(device); }
    void setDeviceInfo(const DeviceInfoEx& device) { setDeivceInfo(device); }

    int insertParam(const std::vector<UserDefineParam>& params);
    int selectParam(const std::vector<UserDefineParam>& wanted, std::vector<UserDefineParam>& params);
    int selectAllParam(std::vector<UserDefineParam>& params);
    int deleteParam(const std::vector<UserDefineParam>& wanted);
    int deleteAllParam();
};

}  // namespace vexcore
