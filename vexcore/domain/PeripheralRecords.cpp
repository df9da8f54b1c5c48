#include "base/text/Numbers.h"
#include "dictionary/engine/XmlForm.h"
#include "vexcore/ExternInterface.h"

namespace vexcore {
namespace {

constexpr int rs485 = 1;

}  // namespace

void ExternInterface::toXml(quenor::XmlWriter& out) const {
    out.attribute("InterfaceType", std::to_string(InterfaceType_));
    if (InterfaceType_ != rs485) return;
    out.open(RS485Device::form.name);
    quenor::writeXml(&RS485Device_, RS485Device::form, out);
    out.close();
}

bool ExternInterface::fromXml(quenor::XmlElement element) {
    if (const quenor::XmlAttribute type = element.attribute("InterfaceType"))
        InterfaceType_ = quenor::leadingInt(type.value());
    const quenor::XmlElement device = element.child(RS485Device::form.name);
    return InterfaceType_ != rs485 || !device || quenor::readXml(device, RS485Device::form, &RS485Device_);
}

}  // namespace vexcore
