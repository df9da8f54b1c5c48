#include "base/Results.h"
#include "pelorus/controller/DeviceControllerImpl.h"
#include "pelorus/controller/DeviceSessionCreator.h"
#include "pelorus/messages/ChannelId.h"
#include "pelorus/messages/DeviceSecurityParam.h"
#include "pelorus/messages/EtChangePasswordReq.h"
#include "pelorus/messages/EtOperatorType.h"
#include "pelorus/messages/EtUserName.h"
#include "pelorus/messages/PrivilegeGroup.h"
#include "pelorus/messages/PrivilegeUser.h"
#include "pelorus/messages/QNString.h"
#include "pelorus/messages/SystemUser.h"
#include "pelorus/messages/SystemUserParam.h"
#include "pelorus/messages/User.h"
#include "pelorus/messages/UserParam.h"
#include "pelorus/messages/UserPasswordLevel.h"

namespace pelorus {
namespace {

constexpr int checkTimeoutMs = 5000;

}  // namespace

int DeviceControllerImpl::setDeviceSecurityParam(const DeviceSecurityParam& item, int channel) {
    return write(33508, {ChannelId(channel), item});
}
int DeviceControllerImpl::getDeviceSecurityParam(DeviceSecurityParam& out, int channel) {
    return read(33506, {ChannelId(channel)}, out);
}

// Over a connection of its own: a device may take the log-out for that of everybody who shares one.
int DeviceControllerImpl::checkUserLogin(const User& user) {
    if (!getSession()) return quenor::Result::NullPointer;
    DeviceInfoEx device = getSession()->getDeviceInfo();
    device.setUserID(user.getUserName()).setPassword(user.getPassword());
    int session = 0;
    if (const int result = createDeviceSession(device, checkTimeoutMs, session)) return result;
    destroyDeviceSession(session);
    return 0;
}

int DeviceControllerImpl::getUserPasswordLevel(const PrivilegeUser& item, UserPasswordLevel& out) {
    return read(33503, {enciphered(std::vector{item}), operation(9)}, out);
}

int DeviceControllerImpl::changeUserPassword(const std::string& oldPassword, const std::string& newPassword,
                                             int channel) {
    return write(33509, {ChannelId(channel),
                         enciphered(EtChangePasswordReq().setOldPassword(oldPassword).setNewPassword(newPassword))});
}

int DeviceControllerImpl::addPrivilegeUser(const PrivilegeUser& item, int channel) {
    return write(33503, {ChannelId(channel), operation(1), enciphered(std::vector{item})});
}
int DeviceControllerImpl::deletePrivilegeUser(const PrivilegeUser& item, int channel) {
    return write(33503, {ChannelId(channel), operation(2), enciphered(std::vector{item})});
}
int DeviceControllerImpl::modifyPrivilegeUser(const PrivilegeUser& item, int channel) {
    return write(33503, {ChannelId(channel), operation(3), enciphered(std::vector{item})});
}
int DeviceControllerImpl::getAllPrivilegeUser(std::vector<PrivilegeUser>& out, int channel) {
    return readSecret(33503, {ChannelId(channel), operation(4)}, out);
}
int DeviceControllerImpl::setPrivilegeUserNameAction(const std::string& userName, int channel) {
    return write(33503,
                 {ChannelId(channel), operation(5), enciphered(std::vector{PrivilegeUser().setUserName(userName)})});
}
int DeviceControllerImpl::resetPrivilegeUserNameAction(const std::string& userName, int channel) {
    return write(33503,
                 {ChannelId(channel), operation(6), enciphered(std::vector{PrivilegeUser().setUserName(userName)})});
}
int DeviceControllerImpl::getPrivilegeUser(PrivilegeUser& out, int channel) {
    return readSecret(33503, {ChannelId(channel), operation(7)}, out);
}
int DeviceControllerImpl::setPrivilegeUser(const PrivilegeUser& item, int channel) {
    return write(33503, {ChannelId(channel), operation(8), item});
}
int DeviceControllerImpl::updatePrivilegeUser(const PrivilegeUser& item, int channel) {
    return write(33503, {ChannelId(channel), operation(10), item});
}

int DeviceControllerImpl::addPrivilegeGroup(const PrivilegeGroup& item, int channel) {
    return write(33501, {ChannelId(channel), operation(1), std::vector{item}});
}
int DeviceControllerImpl::deletePrivilegeGroup(const PrivilegeGroup& item, int channel) {
    return write(33501, {ChannelId(channel), operation(2), std::vector{item}});
}
int DeviceControllerImpl::modifyPrivilegeGroup(const PrivilegeGroup& item, int channel) {
    return write(33501, {ChannelId(channel), operation(3), std::vector{item}});
}
int DeviceControllerImpl::getAllPrivilegeGroup(std::vector<PrivilegeGroup>& out, int channel) {
    return read(33501, {ChannelId(channel), operation(4)}, out);
}
int DeviceControllerImpl::getPrivilegeGroupByName(const std::string& groupName, PrivilegeGroup& out, int channel) {
    return read(33501, {ChannelId(channel), QNString(groupName), operation(6)}, out);
}
int DeviceControllerImpl::getPrivilegeGroupByUserName(const std::string& userName, PrivilegeGroup& out, int channel) {
    return read(33501, {ChannelId(channel), enciphered(EtUserName(userName)), operation(7)}, out);
}
int DeviceControllerImpl::getPrivilegeGroup(PrivilegeGroup& out, int channel) {
    return read(33501, {ChannelId(channel), operation(5)}, out);
}
int DeviceControllerImpl::setPrivilegeGroup(const PrivilegeGroup& item, int channel) {
    return write(33501, {ChannelId(channel), operation(9), item});
}
int DeviceControllerImpl::updatePrivilegeGroup(const PrivilegeGroup& item, int channel) {
    return write(33501, {ChannelId(channel), operation(10), item});
}

int DeviceControllerImpl::setSystemUserParam(const std::string& systemUser, const std::string& newPassword,
                                             int channel) {
    const SystemUser user = SystemUser().setUserName(systemUser);
    return write(33505, {ChannelId(channel), SystemUserParam().setSystemUser(user).setNewPassword(newPassword)});
}

int DeviceControllerImpl::getUserParam(UserParam& out) { return read(41269, {}, out); }
int DeviceControllerImpl::setUserParam(const UserParam& item) { return write(41267, {item}); }

}  // namespace pelorus
