#pragma once

#include <string>

#include "platform/Export.h"

namespace vexcore {

class TrafficSnapshotPolicy;

/// TrafficSnapshotPolicy as the XML text in which it travels.
class VEXCORE_API TrafficSnapshotPolicyXml {
public:
    /// False, with nothing changed, for a text that can't be read. An element without items changes nothing either.
    bool parseXmlString(const std::string& text, TrafficSnapshotPolicy& param) const;
    void createXmlString(const TrafficSnapshotPolicy& param, std::string& text) const;
};

}  // namespace vexcore
