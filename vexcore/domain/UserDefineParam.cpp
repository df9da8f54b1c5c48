#include "vexcore/UserDefineParam.h"

#include <algorithm>
#include <span>

#include "dictionary/engine/Value.h"
#include "vexcore/domain/UserDefineParamRecords.h"

namespace vexcore {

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
    if (param.getParamType() != form.name) return false;
    const std::span fields(form.fields, form.fieldCount);
    for (const UserDefineParamItem& item : param.getParamItemList()) {
        const auto field = std::ranges::find(fields, item.getParamItemType(), &quenor::Field::name);
        if (field != fields.end()) quenor::textToValue(item.getParamItemValue(), *field, field->in(record));
    }
    return true;
}

bool matchUserDefineParam(const UserDefineParam& param, const std::vector<UserDefineParam>& filters) {
    const auto hasItem = [&](const UserDefineParamItem& item) {
        std::string value;
        return param.findParamItemValue(item.getParamItemType(), value) && value == item.getParamItemValue();
    };
    return filters.empty() || std::ranges::any_of(filters, [&](const UserDefineParam& filter) {
               const std::string& type = filter.getParamType();
               return (type.empty() || type == param.getParamType()) &&
                      std::ranges::all_of(filter.getParamItemList(), hasItem);
           });
}

void removeMatchingUserDefineParams(std::vector<UserDefineParam>& params, const std::vector<UserDefineParam>& filters) {
    std::erase_if(params, [&](const UserDefineParam& param) { return matchUserDefineParam(param, filters); });
}

}  // namespace vexcore
