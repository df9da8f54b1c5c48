#include "vexcore/DeviceExAbility.h"

#include <span>

#include "dictionary/engine/XmlForm.h"
#include "vexcore/domain/FindRecord.h"

namespace vexcore {
namespace {

WorkingModeAbility usualWorkingMode() {
    WorkingMode mode;
    mode.setModeID(1);
    mode.setModeName("VedioMode");
    WorkingModeAbility ability;
    ability.setWorkingModeList({mode});
    return ability;
}

LanguageAbility usualLanguage() {
    LanguageType language;
    language.setLanguageID(1);
    language.setLanguageName("English");
    LanguageAbility ability;
    ability.setLanguageTypeList({language});
    return ability;
}

}  // namespace

void DeviceExAbility::toXml(quenor::XmlWriter& out) const {
    quenor::Form byFields = form;
    byFields.toXml = nullptr;
    writeXml(this, byFields, out);
}

bool DeviceExAbility::fromXml(quenor::XmlElement element) {
    for (const quenor::Field& field : std::span(form.fields, form.fieldCount)) {
        const quenor::XmlElement child = element.child(field.name);
        if (!child) continue;
        void* part = field.in(this);
        bool read = false;
        if (field.kind == quenor::Kind::records) {
            field.list->shrink(part, 0);
            read = readXmlList(child, *field.list, *field.form, part);
        } else {
            read = readXml(child, *field.form, part);
        }
        if (part == &WorkingModeAbility_) {
            if (!read || WorkingModeAbility_.getWorkingModeList().empty()) WorkingModeAbility_ = usualWorkingMode();
        } else if (part == &LanguageAbility_) {
            if (!read || LanguageAbility_.getLanguageTypeList().empty()) LanguageAbility_ = usualLanguage();
        } else if (!read) {
            return false;
        }
    }
    return true;
}

bool DeviceExAbility::getFileSystemAbility(int diskType, FileSystemAbility& found) const {
    return findRecord(FileSystemAbilityList_, diskType, &FileSystemAbility::getDiskType, found);
}

}  // namespace vexcore
