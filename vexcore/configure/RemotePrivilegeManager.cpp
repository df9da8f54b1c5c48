#include <algorithm>
#include <string_view>

#include "vexcore/PrivilegeUser.h"
#include "vexcore/RemotePrivilegeManager.h"
#include "vexcore/Results.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

int RemotePrivilegeManager::getPrivilegeUserList(std::vector<PrivilegeUser>& users) {
    return device().get(52, {}, users);
}

int RemotePrivilegeManager::getPassword(const char* userName, std::string& password) {
    if (!userName) return Result::NullPointer;
    std::vector<PrivilegeUser> users;
    if (const int result = getPrivilegeUserList(users)) return result;
    const auto found = std::ranges::find(users, std::string_view(userName), &PrivilegeUser::getUserName);
    if (found == users.end()) return Result::NotFound;
    password = found->getPassword();
    return 0;
}

}  // namespace vexcore
