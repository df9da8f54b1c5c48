#include "pelorus/domain/AlarmIOStates.h"

#include "pelorus/domain/Attribute.h"

namespace pelorus {
namespace {

constexpr const char* name = "AlarmIOState";

}  // namespace

void AlarmIOStates::toXml(quenor::XmlWriter& out) const {
    for (const std::uint8_t state : states) {
        out.open(name);
        out.attribute(name, std::to_string(state));
        out.close();
    }
}

bool AlarmIOStates::fromXml(quenor::XmlElement element) {
    states = {};
    std::size_t known = 0;
    for (quenor::XmlElement child = element.child(name); child && known < states.size(); child = child.next()) {
        if (child.name() == name) states[known++] = static_cast<std::uint8_t>(intAttribute(child, name));
    }
    return true;
}

}  // namespace pelorus
