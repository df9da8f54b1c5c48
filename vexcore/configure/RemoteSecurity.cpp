#include "vexcore/RemoteSecurity.h"
#include "base/xml/XmlDocument.h"
#include "vexcore/Privilege.h"
#include "vexcore/PrivilegeGroup.h"
#include "vexcore/PrivilegeUser.h"
#include "vexcore/Results.h"
#include "vexcore/SystemUserParam.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/messages/ChangePassword.h"
#include "vexcore/session/DeviceCall.h"
#include "vexcore/session/DeviceConnection.h"
#include "vexcore/session/Refusals.h"
#include "vexcore/session/SecuritySessionManager.h"

namespace vexcore {
namespace {

constexpr int securityCommand = 1020;

/// What the command is about, and by which number the device is told what to do with it.
enum class Subject { systemUser = 1, users = 2, groups = 3, privileges = 4, password = 5 };

/// Two texts, each with a zero byte: the head and the record.
template <class Content>
std::string writeOrder(Subject subject, int operation, const Content& content) {
    quenor::XmlTextWriter head(quenor::XmlTextWriter::Texts::asTheyAre);
    head.open("SecurityCommand");
    head.attribute("SubCommandID", std::to_string(static_cast<int>(subject)));
    head.attribute("OperatorType", std::to_string(operation));
    head.close();
    return head.text() + '\0' + createXmlString(content) + '\0';
}

template <class Content>
int tell(DeviceCall device, Subject subject, int operation, const Content& content) {
    return device.sendBytes(securityCommand, writeOrder(subject, operation, content));
}

template <class Wanted, class Content>
int ask(DeviceCall device, Subject subject, int operation, const Wanted& wanted, Content& out) {
    std::string answer;
    const int result =
        device.askBytes(securityCommand, writeOrder(subject, operation, wanted), securityCommand, answer);
    if (result != 0) return result;
    const std::size_t end = answer.find('\0');
    quenor::XmlDocument head;
    if (end == std::string::npos || !head.parse(answer.substr(0, end))) return Result::DamagedCommandBody;
    const quenor::XmlAttribute answered = head.root().attribute("SubCommandID");
    if (answered && answered.value() != std::to_string(static_cast<int>(subject))) return Result::OtherCommand;
    const std::string body = answer.substr(end + 1);
    return parseXmlString(body.substr(0, body.find('\0')), out) ? 0 : Result::DamagedCommandBody;
}

/// Of a list that holds one.
template <class Record>
int askOne(DeviceCall device, Subject subject, int operation, Record& out) {
    std::vector<Record> found;
    const int result = ask(std::move(device), subject, operation, std::vector<Record>(), found);
    return result == 0 ? takeOnly(std::move(found), out) : result;
}

constexpr bool wasReadPerhaps = false;  // with the whole user, from a device that hides passwords

/// If a user has got another password by that, and it's the one who is logged in, as it is without a name, his login
/// goes on with it. He may have got it even when the device's answer was lost.
int keepLogin(int result, const std::shared_ptr<DeviceConnection>& connection, std::string_view user,
              const char* password, bool isSure = true) {
    const auto login = connection ? connection->getSession() : nullptr;
    if (!login || (result != 0 && !isSilence(result))) return result;
    if (user.empty() || user == login->getDeviceInfo().getUserID()) {
        SecuritySessionManager::getInstance()->changePassword(*login, password, isSure && result == 0);
    }
    return result;
}

}  // namespace

// clang-format off

int RemoteSecurity::addUser(const PrivilegeUser& in) { return tell(device(), Subject::users, 1, std::vector{in}); }
int RemoteSecurity::deleteUser(const PrivilegeUser& in) { return tell(device(), Subject::users, 2, std::vector{in}); }
int RemoteSecurity::updateUser(const PrivilegeUser& in) { return keepLogin(tell(device(), Subject::users, 3, std::vector{in}), connection(), in.getUserName(), in.getPassword(), wasReadPerhaps); }
int RemoteSecurity::getAllUsers(std::vector<PrivilegeUser>& out) { return ask(device(), Subject::users, 4, std::vector<PrivilegeUser>(), out); }
int RemoteSecurity::lockUser(const PrivilegeUser& in) { return tell(device(), Subject::users, 5, std::vector{in}); }
int RemoteSecurity::unlockUser(const PrivilegeUser& in) { return tell(device(), Subject::users, 6, std::vector{in}); }
int RemoteSecurity::getSelfPrivilegeUser(PrivilegeUser& out) { return askOne(device(), Subject::users, 7, out); }

int RemoteSecurity::addGroup(const PrivilegeGroup& in) { return tell(device(), Subject::groups, 1, std::vector{in}); }
int RemoteSecurity::deleteGroup(const PrivilegeGroup& in) { return tell(device(), Subject::groups, 2, std::vector{in}); }
int RemoteSecurity::updateGroup(const PrivilegeGroup& in) { return tell(device(), Subject::groups, 3, std::vector{in}); }
int RemoteSecurity::getAllGroups(std::vector<PrivilegeGroup>& out) { return ask(device(), Subject::groups, 4, std::vector<PrivilegeGroup>(), out); }
int RemoteSecurity::getSelfPrivilegeGroup(PrivilegeGroup& out) { return askOne(device(), Subject::groups, 5, out); }

int RemoteSecurity::setGroupPrivileges(const Privilege& in) { return tell(device(), Subject::privileges, 1, in); }
int RemoteSecurity::setSystemUserNewPassword(const SystemUserParam& in) { return keepLogin(tell(device(), Subject::systemUser, 0, in), connection(), in.getSystemUser().getUserName(), in.getNewPassword()); }

// clang-format on

int RemoteSecurity::getGroupPrivileges(int groupId, Privilege& privilege) {
    Privilege wanted;
    wanted.setGroupId(groupId);
    return ask(device(), Subject::privileges, 2, wanted, privilege);
}

int RemoteSecurity::changePassword(const char* oldPassword, const char* newPassword) {
    if (!oldPassword || !newPassword) return Result::NullPointer;
    ChangePassword change;
    change.setOldPassword(oldPassword);
    if (!change.setNewPassword(newPassword)) return Result::WrongLength;
    return keepLogin(tell(device(), Subject::password, 0, change), connection(), {}, newPassword);
}

}  // namespace vexcore
