#include "vexcore/UserDefineParam.h"

#include <algorithm>
#include <span>

#include "dictionary/engine/Value.h"
#include "vexcore/domain/UserDefineParamRecords.h"

namespace vexcore {

bool UserDefineParamItem::setParamItemType(const std::string& type) { return setParamItemType(type.c_str()); }
bool UserDefineParamItem::setParamItemValue(const std::string& value) { return setParamItemValue(value.c_str()); }

bool UserDefineParam::setParamType(const std::string& type) { return setParamType(type.c_str()); }
void UserDefineParam::addParamItem(const UserDefineParamItem& item) { ParamItemList_.push_back(item); }

bool UserDefineParam::findParamItemValue(const std::string& type, std::string& value) const {
    const auto found = std::ranges::find(ParamItemList_, type, &UserDefineParamItem::getParamItemType);
    if (found == ParamItemList_.end()) return false;
    value = found->getParamItemValue();
    return true;
}

UserDefineParam paramOf(const void* record, const quenor::Form& form) {
    UserDefineParam param;
    param.setParamType(form.name);
    for (const quenor::Field& field : std::span(form.fields, form.fieldCount)) {
        UserDefineParamItem item;
        item.setParamItemType(field.name);
        item.setParamItemValue(quenor::valueToText(field.in(record), field));
        param.addParamItem(item);
    }
    return param;
}

bool readParam(const UserDefineParam& param, const quenor::Form& form, void* record) {
    if (std::string_view(param.getParamType()) != form.name) return false;
    const std::span fields(form.fields, form.fieldCount);
    for (const UserDefineParamItem& item : param.getParamItemList()) {
        const auto field = std::ranges::find(fields, std::string_view(item.getParamItemType()), &quenor::Field::name);
        if (field != fields.end()) quenor::textToValue(item.getParamItemValue(), *field, field->in(record));
    }
    return true;
}

}  // namespace vexcore
