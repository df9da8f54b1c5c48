#pragma once

#include <array>
#include <cstdint>

#include "pelorus/domain/BaseDomain.h"

namespace pelorus {

/// The states of the three alarm inputs of a PTZ head: always three, whatever a device sends.
class AlarmIOStates : public BaseDomain {
public:
    std::array<std::uint8_t, 3> states{};
    bool operator==(const AlarmIOStates&) const = default;

    void toXml(quenor::XmlWriter& out) const;
    bool fromXml(quenor::XmlElement element);

    static const quenor::Form form;
    const quenor::Form& getForm() const override;
};

}  // namespace pelorus
