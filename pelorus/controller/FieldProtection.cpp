#include "pelorus/controller/FieldProtection.h"

#include <map>
#include <span>
#include <string>
#include <string_view>

#include "base/log/DebugPrinter.h"
#include "base/text/PasswordField.h"
#include "dictionary/engine/Value.h"
#include "pelorus/messages/BackupTask.h"
#include "pelorus/messages/DDNSParam.h"
#include "pelorus/messages/DeviceInfo.h"
#include "pelorus/messages/DeviceInfoEx.h"
#include "pelorus/messages/EtChangePasswordReq.h"
#include "pelorus/messages/EtUserName.h"
#include "pelorus/messages/FTPParam.h"
#include "pelorus/messages/PPPoEParam.h"
#include "pelorus/messages/PrivilegeUser.h"
#include "pelorus/messages/RecordDirInfo.h"
#include "pelorus/messages/SMTPActionParam.h"
#include "pelorus/messages/User.h"
#include "pelorus/messages/UserParam.h"
#include "pelorus/messages/WifiParam.h"

namespace pelorus {
namespace {

using Names = std::vector<std::string_view>;

const Names& protectedFields(const quenor::Form& form) {
    // Both stay for threads that work while the program ends.
    static const auto& none = *new Names;
    static const auto& all = *new std::map<const quenor::Form*, Names>{
        {&UserParam::form, {"UserName", "Password"}},
        {&PrivilegeUser::form, {"UserName", "Password"}},
        {&EtUserName::form, {"Name"}},
        {&EtChangePasswordReq::form, {"OldPassword", "NewPassword"}},
        {&PPPoEParam::form, {"PPPoEUserName", "PPPoEPassword"}},
        {&DDNSParam::form, {"DDNSAccounts", "DDNSPassword"}},
        {&WifiParam::form, {"SSID", "Password"}},
        {&FTPParam::form, {"FTPServerAddr", "FTPUserName", "FTPPassword", "FTPServerWorkPath"}},
        {&SMTPActionParam::form, {"SMTPUserName", "SMTPPassword"}},
        {&BackupTask::form, {"UserName", "PassWord"}},
        {&RecordDirInfo::form, {"DiskName"}},
        {&User::form, {"UserName", "Password"}},
        {&DeviceInfo::form, {"UserID", "Password"}},
        {&DeviceInfoEx::form, {"UserID", "Password"}},
    };
    const auto found = all.find(&form);
    return found != all.end() ? found->second : none;
}

bool convertField(BaseDomain& message, std::string_view name, bool (*convert)(const std::string&, std::string&)) {
    const std::span fields(message.getForm().fields, message.getForm().fieldCount);
    const auto field = std::ranges::find(fields, name, &quenor::Field::name);
    if (field == fields.end()) return false;
    void* value = reinterpret_cast<char*>(&message) + field->offset;
    std::string text;
    if (!convert(quenor::valueToText(value, *field), text)) return false;
    quenor::textToValue(text, *field, value);
    return true;
}

bool convertFields(BaseDomain& message, bool (*convert)(const std::string&, std::string&)) {
    const Names& names = protectedFields(message.getForm());
    return !names.empty() &&
           std::ranges::all_of(names, [&](std::string_view name) { return convertField(message, name, convert); });
}

}  // namespace

bool encodeFields(BaseDomain& message) {
    if (convertFields(message, quenor::encodePasswordField)) return true;
    quenor::DebugPrinter::print(1, "%s is not sent: Settings::passwordFieldKey must have 36 characters\n",
                                message.getForm().className);
    return false;
}

bool decodeFields(BaseDomain& message) { return convertFields(message, quenor::decodePasswordField); }

}  // namespace pelorus
