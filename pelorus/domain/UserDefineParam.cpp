#include "pelorus/messages/UserDefineParam.h"

namespace pelorus {

void UserDefineParam::appendParamItem(const UserDefineParamItem& item) {
    ParamItemList_.push_back(UserDefineParamItem(item));  // the item may lie in this very list
}

}  // namespace pelorus
