#pragma once

#include <string>
#include <vector>

#include "vexcore/RemoteObject.h"

namespace vexcore {

class PrivilegeUser;

/// Reads the users of a device whose own user list is a setting.
class VEXCORE_API RemotePrivilegeManager : public virtual RemoteObject {
public:
    RemotePrivilegeManager() = default;
    explicit RemotePrivilegeManager(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemotePrivilegeManager(const DeviceInfoEx& device) : RemoteObject(device) {}
    RemotePrivilegeManager(const RemotePrivilegeManager&) = delete;
    RemotePrivilegeManager(RemotePrivilegeManager&&) noexcept = default;
    RemotePrivilegeManager& operator=(const RemotePrivilegeManager&) = delete;

    int getPrivilegeUserList(std::vector<PrivilegeUser>& users);
    /// -16 (NotFound) for a user that the device doesn't have.
    int getPassword(const char* userName, std::string& password);
};

}  // namespace vexcore
