#pragma once

#include <vector>

#include "vexcore/RemoteObject.h"

namespace vexcore {

class Privilege;
class PrivilegeGroup;
class PrivilegeUser;
class SystemUserParam;

/// The users of a device, their groups and what these may do.
class VEXCORE_API RemoteSecurity : public virtual RemoteObject {
public:
    RemoteSecurity() = default;
    explicit RemoteSecurity(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteSecurity(const DeviceInfoEx& device) : RemoteObject(device) {}
    RemoteSecurity(const RemoteSecurity&) = delete;
    RemoteSecurity(RemoteSecurity&&) noexcept = default;
    RemoteSecurity& operator=(const RemoteSecurity&) = delete;

    int addUser(const PrivilegeUser& user);
    int deleteUser(const PrivilegeUser& user);
    int updateUser(const PrivilegeUser& user);
    int lockUser(const PrivilegeUser& user);
    int unlockUser(const PrivilegeUser& user);
    int getAllUsers(std::vector<PrivilegeUser>& users);
    /// The one that is logged in, and its group below.
    int getSelfPrivilegeUser(PrivilegeUser& user);

    int addGroup(const PrivilegeGroup& group);
    int deleteGroup(const PrivilegeGroup& group);
    int updateGroup(const PrivilegeGroup& group);
    int getAllGroups(std::vector<PrivilegeGroup>& groups);
    int getSelfPrivilegeGroup(PrivilegeGroup& group);

    int setGroupPrivileges(const Privilege& privilege);
    int getGroupPrivileges(int groupId, Privilege& privilege);

    // When an account changes its own password, all objects that are logged in with it go on with the new one.

    int setSystemUserNewPassword(const SystemUserParam& param);
    /// Of the account that is logged in. -10 (WrongLength) for a new one of more than 20 bytes.
    int changePassword(const char* oldPassword, const char* newPassword);
};

}  // namespace vexcore
