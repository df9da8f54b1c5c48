#include "vexcore/ROIAbility.h"

#include <string>
#include <utility>

#include "base/text/Numbers.h"
#include "base/xml/XmlElement.h"
#include "base/xml/XmlWriter.h"

namespace vexcore {

void ROIAbility::toXml(quenor::XmlWriter& out) const {
    out.attribute("ROIMaxNum", std::to_string(number_));
    out.attribute("ROIMaxScale", std::to_string(scale_));
    out.attribute("ROIMaxLevel", std::to_string(level_));
    for (const auto& [level, quantiser] : quantisers_) {
        out.open("LevelQPMap");
        out.attribute("Level", std::to_string(level));
        out.attribute("QP", std::to_string(quantiser));
        out.close();
    }
}

/// Each child is a level, whatever its name; one that lacks a number is none.
bool ROIAbility::fromXml(quenor::XmlElement element) {
    for (const auto& [name, number] :
         {std::pair("ROIMaxNum", &number_), {"ROIMaxScale", &scale_}, {"ROIMaxLevel", &level_}}) {
        if (const quenor::XmlAttribute attribute = element.attribute(name))
            *number = quenor::leadingInt(attribute.value());
    }
    std::map<int, int> quantisers;
    for (quenor::XmlElement child = element.firstChild(); child; child = child.next()) {
        const quenor::XmlAttribute level = child.attribute("Level"), quantiser = child.attribute("QP");
        if (!level || !quantiser) continue;
        quantisers.emplace(quenor::leadingInt(level.value()), quenor::leadingInt(quantiser.value()));
    }
    quantisers_ = std::move(quantisers);
    return true;
}

}  // namespace vexcore
